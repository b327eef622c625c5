import { enterProject, leaveProject, myMessage, sessionHasChanged } from '../shared/people/session'
import { sameId } from '../shared/requests/actions'
import { fGetData } from '../shared/requests/fGetData'
import { reloadPage } from '../shared/wayBack/pages'

/** An administrator may have given the user another role since they entered the project, or taken them out of it. */
export async function followRole(): Promise<void> {
  const { id: userid, projectNo, roleName } = myMessage
  if (!projectNo) return
  const reply = await fGetData('getProjectListByUserId', { userid }, () => {})
  if (!reply?.success || sessionHasChanged()) return
  const own = reply.projects.find(({ project }) => sameId(project.projectNo, projectNo))
  if (own && (own.role?.roleName ?? roleName) === roleName) return
  if (own) enterProject(own.project, own.role)
  else leaveProject()
  reloadPage()
}
