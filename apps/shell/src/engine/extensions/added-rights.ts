import { covers, isHost, type Manifest } from "@ferrune/extensions"
import { installWarnings } from "./install-warnings.ts"

type Rights = Pick<Manifest, "permissions" | "host_permissions" | "content_scripts">

const rightsOf = ({ permissions = [], host_permissions = [], content_scripts = [] }: Rights) => ({
  named: permissions.filter((one) => !isHost(one)),
  hosts: [
    ...permissions.filter(isHost),
    ...host_permissions,
    ...content_scripts.flatMap(({ matches = [] }) => matches),
  ],
})

/** What an update asks for beyond what the user allowed; nothing when none of it needs a warning. */
export const addedRights = (before: Rights, after: Rights): Rights | undefined => {
  const [held, wanted] = [rightsOf(before), rightsOf(after)]
  const permissions = wanted.named.filter((one) => !held.named.includes(one))
  const hosts = wanted.hosts.filter((one) => !held.hosts.some((wide) => covers(wide, one)))
  const known = new Set(installWarnings(before))
  const named = installWarnings({ permissions: [...held.named, ...permissions], host_permissions: held.hosts })
  const isMore = installWarnings({ host_permissions: hosts }).length > 0 || named.some((line) => !known.has(line))
  return isMore ? { permissions, host_permissions: hosts } : undefined
}
