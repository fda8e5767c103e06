/** What the host document tells an extension's page that lies in it: Chromium takes each frame there for as visible as the window. */
export interface Sight {
  readonly ferruneIsHidden: boolean
}
