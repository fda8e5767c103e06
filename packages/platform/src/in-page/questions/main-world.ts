/*
 * Gives a page's own world our versions of built-ins, before the page runs. One replace function
 * is prepared and goes into the port, and the port then goes to one function after another, so
 * that they register their replacements and ask their questions by the same way. Without a port
 * none of them runs, and install() isn't called either.
 */
import type { PagePort } from "../../shared/page-port.ts"
import { floatVideos } from "../driver/media/floating-video.ts"
import { watchCapture, watchMedia } from "../driver/media/media.ts"
import { refuseWindows } from "./blocked-windows.ts"
import { replaceClosingWindows } from "./closing-windows.ts"
import { answerWithoutPasswords } from "./credentials.ts"
import { pickColors } from "./eye-dropper.ts"
import { comeForward } from "./forward.ts"
import { hideFiles } from "./hidden-files.ts"
import { hideSheets } from "./hidden-sheets.ts"
import { announceSteps } from "./history-steps.ts"
import { waitForSight } from "./in-sight.ts"
import { askForLocation } from "./location.ts"
import { askForMedia } from "./media.ts"
import { askForNotifications, sendNotifications } from "./notifications.ts"
import { openPort } from "./page-port.ts"
import { refusePayments } from "./payments.ts"
import { tellPermissionStates } from "./permission-states.ts"
import { placePopup } from "./popup-place.ts"
import { prepareReplacements } from "./replacements.ts"
import { shareScreen } from "./screen.ts"
import { hideUnavailable } from "./unavailable.ts"

/**
 * The type of the event with which openPort hands its port over on the window. The greeting counts
 * as heard only if a listener cancels it.
 */
declare const HANDSHAKE: string
/** What the application adds. */
declare const MORE: ReadonlyArray<{ readonly usePort: (port: PagePort) => void }>

/** A blank document has fewer of them than the page that gets its process, which then finds all compiled. */
const EXPECTED =
  "getUserMedia,webkitGetUserMedia,getDisplayMedia,getCurrentPosition,watchPosition,clearWatch,get,store,preventSilentAccess,show,requestPermission,open,get permission,Notification,close,showNotification,getNotifications,query,get state,play,setActionHandler,set metadata,set playbackState,requestPictureInPicture,exitPictureInPicture,get pictureInPictureElement,back,forward,go,traverseTo,focus,print,execCommand,write,writeText,create,get adoptedStyleSheets,set adoptedStyleSheets,getEntries,getEntriesByType,getEntriesByName,takeRecords"

const { replace, install } = prepareReplacements(EXPECTED.split(","))
const port = openPort(HANDSHAKE, replace)
// There is no port if the greeting goes unanswered although listeners run: then this window has
// its port already, and nothing is set up twice.
if (port) {
  // Whatever else replaces the same functions comes before it.
  waitForSight(port)
  askForMedia(port)
  shareScreen(port)
  watchCapture(port)
  answerWithoutPasswords(port)
  refusePayments(port)
  for (const { usePort } of MORE) usePort(port)
  askForLocation(port)
  pickColors(port)
  // The inner call runs first and gives a function, not a value. It is called again for each
  // notification, so an answer that comes later still counts.
  sendNotifications(replace, askForNotifications(port))
  // A blank document has the rest too: whichever page gets its process then finds that compiled.
  tellPermissionStates(port)
  refuseWindows(port)
  replaceClosingWindows(port)
  watchMedia(port)
  floatVideos(port)
  announceSteps(port)
  placePopup(port)
  comeForward(port)
  hideSheets(port)
  hideFiles(port)
  hideUnavailable()
  // Comes last, once the functions above have handed in what they replace.
  install()
}
