"""Another program: a window at X Y that prints the addresses of the files that are dropped on it."""
import sys
from ctypes import CDLL, Structure, Union, byref, c_char_p, c_int, c_long, c_ulong

x11 = CDLL("libX11.so.6")
for name in ["XOpenDisplay", "XDefaultRootWindow", "XCreateSimpleWindow", "XInternAtom"]:
    getattr(x11, name).restype = c_ulong
AWARE, POSITION, STATUS, DROP, FINISHED, COPY, SELECTION, LIST, ATOM = range(9)
CLIENT_MESSAGE, SELECTION_NOTIFY, OVERRIDE_REDIRECT = 33, 31, 512


class Message(Structure):
    _fields_ = [("type", c_int), ("serial", c_ulong), ("sent", c_int), ("display", c_ulong), ("window", c_ulong),
                ("name", c_ulong), ("format", c_int), ("data", c_long * 5)]


class Event(Union):
    _fields_ = [("message", Message), ("room", c_long * 24)]


display = c_ulong(x11.XOpenDisplay(None))
NAMES = ["XdndAware", "XdndPosition", "XdndStatus", "XdndDrop", "XdndFinished", "XdndActionCopy", "XdndSelection", "text/uri-list", "ATOM"]
atoms = [x11.XInternAtom(display, name.encode(), 0) for name in NAMES]
root = c_ulong(x11.XDefaultRootWindow(display))
window = x11.XCreateSimpleWindow(display, root, int(sys.argv[1]), int(sys.argv[2]), 100, 100, 0, c_ulong(0), c_ulong(255))
# No window manager moves it.
x11.XChangeWindowAttributes(display, c_ulong(window), c_ulong(OVERRIDE_REDIRECT), byref((c_int * 40)(*[0] * 22, 1)))
x11.XChangeProperty(display, c_ulong(window), c_ulong(atoms[AWARE]), c_ulong(atoms[ATOM]), 32, 0, byref(c_long(5)), 1)
# Chromium passes over windows without a name.
x11.XStoreName(display, c_ulong(window), b"Target")
x11.XMapRaised(display, c_ulong(window))


def answer(to, name, *data):
    event = Event(message=Message(CLIENT_MESSAGE, 0, 0, display, to, atoms[name], 32, (c_long * 5)(window, *data)))
    x11.XSendEvent(display, c_ulong(to), 0, c_long(0), byref(event))
    x11.XFlush(display)


print("ready", flush=True)
event, source = Event(), 0
while True:
    x11.XNextEvent(display, byref(event))
    message = event.message
    if message.type == CLIENT_MESSAGE and message.name == atoms[POSITION]:
        answer(message.data[0], STATUS, 1, 0, 0, atoms[COPY])
    if message.type == CLIENT_MESSAGE and message.name == atoms[DROP]:
        source = message.data[0]
        wanted = [c_ulong(atoms[each]) for each in (SELECTION, LIST, LIST)]
        x11.XConvertSelection(display, *wanted, c_ulong(window), c_ulong(message.data[2]))
    if message.type == SELECTION_NOTIFY:
        kind, form, count, left, text = c_ulong(), c_int(), c_ulong(), c_ulong(), c_char_p()
        x11.XGetWindowProperty(display, c_ulong(window), c_ulong(atoms[LIST]), c_long(0), c_long(9999), 1, c_ulong(0),
                               byref(kind), byref(form), byref(count), byref(left), byref(text))
        answer(source, FINISHED, 1, atoms[COPY])
        print((text.value or b"nothing").decode().strip(), flush=True)
