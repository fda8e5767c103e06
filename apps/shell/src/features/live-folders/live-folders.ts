import { randomUUID } from "node:crypto"
import type { MenuItem, MessageBox } from "@ferrune/engine"
import {
  isItemTab,
  type LiveFolder,
  LiveFolderId,
  type LiveFolderItem,
  liveFolderName,
  type TabId,
} from "@ferrune/protocol"
import { Effect, Schedule, Scope } from "effect"
import type { Feature } from "../../core/feature.ts"
import { liveFoldersFile } from "../../core/profiles/profile-files.ts"
import type { ProfileRecord } from "../../core/state/records.ts"
import { savedLiveFolders } from "../../core/storage/saved-profile-files.ts"
import type { GitHub } from "./github.ts"

const REFRESH = "3 minutes"
const STALE_MS = 60_000
const PULLS_PAGE = "https://github.com/pulls"
const SIGN_IN_MANUAL = "https://cli.github.com/manual/gh_auth_login"
const HOW_TO_SIGN_IN = 1

const SIGN_IN: MessageBox = {
  kind: "Info",
  message: "Sign in to GitHub",
  detail:
    "Ferrune Browser reads your pull requests with the GitHub CLI's sign-in. Run “gh auth login” in Terminal (or set GITHUB_TOKEN), then click the key again.",
  buttons: ["OK", "How to Sign In"],
  defaultButton: 0,
  cancelButton: 0,
}

interface LiveFoldersOptions {
  readonly github: GitHub
  readonly write: (path: string, text: string) => void
  readonly runFork: (task: Effect.Effect<unknown>) => unknown
  readonly publish: () => void
  readonly shownProfile: () => ProfileRecord
  readonly openTab: (owner: ProfileRecord, url: string) => void
  readonly select: (tab: TabId) => void
  readonly urlOf: (tab: TabId) => string | undefined
  readonly showMenu: (label: string, items: ReadonlyArray<MenuItem>, x: number, y: number) => void
  readonly ask: (box: MessageBox) => Effect.Effect<number>
}

type Outcome = Pick<LiveFolder, "status" | "error"> & { readonly items?: ReadonlyArray<LiveFolderItem> }

/** Sidebar folders that fill themselves with the user's pull requests. */
export const makeLiveFolders = (options: LiveFoldersOptions) => {
  const { github, publish, runFork, shownProfile, openTab } = options
  const profiles = new Set<ProfileRecord>()
  let isReading = false
  let settledAt = Number.NEGATIVE_INFINITY

  const folderOf = (id: LiveFolderId) => {
    for (const owner of profiles) {
      const folder = owner.liveFolders.find((known) => known.id === id)
      if (folder !== undefined) return { owner, folder }
    }
    return undefined
  }

  const arrange = (owner: ProfileRecord, folders: ReadonlyArray<LiveFolder>) => {
    owner.liveFolders = folders
    options.write(liveFoldersFile(owner.dir), savedLiveFolders.write(folders))
    publish()
  }

  /** All of them show the same, since the computer has one sign-in. */
  const settle = (outcome: Outcome) => {
    settledAt = performance.now()
    for (const owner of profiles) owner.liveFolders = owner.liveFolders.map((folder) => ({ ...folder, ...outcome }))
    publish()
  }

  const read = github.pullRequests.pipe(
    Effect.match({
      onSuccess: (items): Outcome => ({ status: "Ready", error: null, items }),
      onFailure: (failure): Outcome =>
        failure._tag === "GitHubSignedOut"
          ? { status: "SignedOut", error: null, items: [] }
          : { status: "Failed", error: failure.message },
    }),
    Effect.map(settle),
  )

  /** One read at a time: what is asked for meanwhile would find the same. */
  const refresh = Effect.suspend(() => {
    if (isReading || ![...profiles].some(({ liveFolders }) => liveFolders.length > 0)) return Effect.void
    isReading = true
    return Effect.ensuring(
      read,
      Effect.sync(() => {
        isReading = false
      }),
    )
  })

  const connect = Effect.gen(function* () {
    if (yield* github.lookAgain) return yield* refresh
    if ((yield* options.ask(SIGN_IN)) === HOW_TO_SIGN_IN) openTab(shownProfile(), SIGN_IN_MANUAL)
  })

  const openItem = (id: LiveFolderId, url: string) => {
    const found = folderOf(id)
    // Only what the folder lists may be opened by its name.
    if (found === undefined || !found.folder.items.some((item) => item.url === url)) return
    const { owner } = found
    const shown = owner.order.find((row) => isItemTab(url, options.urlOf(row.id) ?? ""))
    if (shown === undefined) openTab(owner, url)
    else options.select(shown.id)
  }

  const menuOf = (id: LiveFolderId): ReadonlyArray<MenuItem> => {
    const found = folderOf(id)
    if (found === undefined) return []
    const { owner, folder } = found
    const others = () => owner.liveFolders.filter((known) => known.id !== id)
    return [
      { _tag: "Header", label: folder.name },
      { _tag: "Separator" },
      { _tag: "Action", label: "Refresh", run: () => runFork(refresh) },
      { _tag: "Action", label: "Open Pull Requests on GitHub", run: () => openTab(owner, PULLS_PAGE) },
      { _tag: "Separator" },
      { _tag: "Action", label: "Remove Folder", run: () => arrange(owner, others()) },
    ]
  }

  return {
    commands: {
      ToggleLiveFolderCollapsed: ({ id }) => {
        const owner = folderOf(id)?.owner
        const toggled = owner?.liveFolders.map((folder) =>
          folder.id === id ? { ...folder, collapsed: !folder.collapsed } : folder,
        )
        if (owner && toggled) arrange(owner, toggled)
      },
      OpenLiveFolderItem: ({ id, url }) => openItem(id, url),
      ConnectLiveFolder: () => void runFork(connect),
      ShowLiveFolderMenu: ({ id, x, y }) => {
        const items = menuOf(id)
        if (items.length > 0) options.showMenu("Live Folder", items, x, y)
      },
    },

    actions: {
      NewPullRequestsFolder: () => {
        const owner = shownProfile()
        if (!profiles.has(owner)) return
        const source = "GitHubPullRequests"
        const folder: LiveFolder = {
          id: LiveFolderId.make(randomUUID()),
          profile: owner.id,
          source,
          name: liveFolderName(source),
          collapsed: false,
          status: "Loading",
          error: null,
          items: [],
        }
        arrange(owner, [...owner.liveFolders, folder])
        runFork(refresh)
      },
    },

    startProfile: Effect.fnUntraced(function* (profile: ProfileRecord) {
      if (profile.private) return
      profiles.add(profile)
      yield* Scope.addFinalizer(
        profile.scope,
        Effect.sync(() => profiles.delete(profile)),
      )
      runFork(refresh)
    }),

    /** Keeps them fresh for as long as it runs. */
    keepFresh: Effect.repeat(Effect.delay(refresh, REFRESH), Schedule.forever),

    /** The user has come back, perhaps from GitHub. */
    refreshIfStale: Effect.suspend(() => (performance.now() - settledAt > STALE_MS ? refresh : Effect.void)),
  } satisfies Feature & Record<string, unknown>
}
