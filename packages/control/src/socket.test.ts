import { tmpdir } from "node:os"
import { expect, test } from "vitest"
import { socketDir, socketPath, socketPid } from "./socket.ts"

test("the socket lies in the user's folder for as long as the system takes its path", () => {
  const folder = (length: number, letter = "a") => `/${letter.repeat(length - 1)}`
  expect(socketDir(folder(74))).toBe(`${folder(74)}/Control`)
  expect(socketDir(folder(75))).toMatch(new RegExp(`^${tmpdir()}/vesk-[0-9a-f]{16}$`))
  expect(socketDir(folder(50, "ä"))).not.toContain("Control")
})

test("a pipe's name cannot be guessed", () => {
  const [first, second] = [socketPath("C:\\a", 7, "win32"), socketPath("C:\\a", 7, "win32")]
  expect(first).toMatch(/^\\\\\.\\pipe\\vesk-[0-9a-f]{16}-7-[0-9a-f]{32}$/)
  expect(first).not.toBe(second)
})

test("only a socket's own file name tells a process", () => {
  const names = ["vesk-12.sock", "vesk-12.sock.bak", "vesk-a.sock", "x-vesk-12.sock"]
  expect(names.map(socketPid)).toEqual([12, undefined, undefined, undefined])
})
