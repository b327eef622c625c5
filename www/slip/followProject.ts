import { enterProject, leaveProject, myMessage, sessionHasChanged } from '../shared/people/session'
import { sameId } from '../shared/requests/actions'
import { fGetData } from '../shared/requests/fGetData'
import { reloadPage } from '../shared/wayBack/pages'

/**
 * Since the user entered their project, an administrator may have given it another name, or them another role, or taken them
 * out of it.
 */
export async function followProject(): Promise<void> {
  const { id: userid, projectNo, projectName, roleName } = myMessage
  if (!projectNo) return
  const reply = await fGetData('getProjectListByUserId', { userid }, () => {})
  if (!reply?.success || sessionHasChanged()) return
  const own = reply.projects.find(({ project }) => sameId(project.projectNo, projectNo))
  if (own) {
    const { project, role } = own
    if (!role || (project.projectName === projectName && role.roleName === roleName)) return
    enterProject(project, role)
  } else {
    leaveProject()
  }
  reloadPage()
}
