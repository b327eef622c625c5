import { myMessage, storeRole } from '../shared/people/session'
import { sameId } from '../shared/requests/actions'
import { fGetData } from '../shared/requests/fGetData'

/** An administrator may have given the user another role since they entered the project. Tells whether that is so. */
export async function followRole(): Promise<boolean> {
  const { id: userid, projectNo } = myMessage
  if (!projectNo) return false
  const reply = await fGetData('getProjectListByUserId', { userid }, () => {})
  const projects = reply?.success ? reply.projects : []
  const role = projects.find(({ project }) => sameId(project.projectNo, projectNo))?.role
  if (!role || role.roleName === myMessage.roleName) return false
  storeRole(role)
  return true
}
