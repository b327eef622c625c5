/*
 * Holds the rows of a menu and what each one sets off. Some rows open another page at once; the
 * others ask first, send a request or hand over to the runtime. The role passed to `menuOf`
 * decides which rows are listed, while the functions behind them read the session only when they
 * run, so they work with the user and project of that moment.
 */
import about from '../img/menu/about.svg'
import account from '../img/menu/account.svg'
import apply from '../img/menu/apply.svg'
import exit from '../img/menu/exit.svg'
import feedback from '../img/menu/feedback.svg'
import personal from '../img/menu/personal.svg'
import project from '../img/menu/project.svg'
import rename from '../img/menu/rename.svg'
import role from '../img/menu/role.svg'
import share from '../img/menu/share.svg'
import update from '../img/menu/update.svg'
import { showAlert, showConfirm, showToast } from '../shared/dialogs/dialogs'
import { showPrompt } from '../shared/dialogs/prompt'
import { endSession } from '../shared/people/endSession'
import { ADMINISTRATOR } from '../shared/people/roleGates'
import { myMessage, stored, storeProjectName } from '../shared/people/session'
import { fGetData } from '../shared/requests/fGetData'
import { webAddress } from '../shared/requests/webAddress'
import { runtime } from '../shared/runtime/runtime'
import { downloadPage } from '../shared/settings'
import { openPage, reloadPage } from '../shared/wayBack/pages'

interface MenuRow {
  label: string
  picture: string
  run: () => void
  /**
   * Left out, the row is there for everybody.
   */
  forAdministrator?: boolean
}

/**
 * The functions named here stand further down, which works because function declarations are
 * hoisted. The order here is the order that `menuOf` answers.
 */
const rows: MenuRow[] = [
  { label: '切换项目', picture: project, run: changeProject },
  { label: '修改项目名称', picture: rename, run: renameProject, forAdministrator: true },
  { label: '切换用户', picture: account, run: changeUser },
  { label: '角色分配', picture: role, run: () => openPage('view/role'), forAdministrator: true },
  { label: '申请消息', picture: apply, run: () => openPage('view/apply'), forAdministrator: true },
  { label: '个人信息', picture: personal, run: () => openPage('view/personal') },
  { label: '关于我们', picture: about, run: () => openPage('view/aboutUs') },
  { label: '分享软件', picture: share, run: shareApp },
  { label: '检查更新', picture: update, run: checkUpdate },
  { label: '意见反馈', picture: feedback, run: () => openPage('view/feedback') },
  { label: '退出', picture: exit, run: leave },
]

/**
 * Without the administrator's role, or with none at all, 8 of the 11 rows are left.
 */
export function menuOf(roleName: string | undefined): MenuRow[] {
  return rows.filter(({ forAdministrator }) => !forAdministrator || roleName === ADMINISTRATOR)
}

async function changeProject(): Promise<void> {
  const title = `当前项目编号为：${myMessage.projectNo ?? ''}`
  if (await showConfirm({ title, message: '确认退出项目？', no: '取消', yes: '确认' })) openPage('view/item')
}

async function renameProject(): Promise<void> {
  const projectname = await showPrompt({
    title: '修改项目名称',
    message: '请输入您要修改的名称：',
    hint: stored.projectName ?? stored.item?.projectName,
  })
  // Undefined means that no name came back from the prompt, so nothing is sent.
  if (projectname === undefined) return
  const { projectNo: projectno, id: userid } = myMessage
  const reply = await fGetData('modifyTaskName', { projectno, userid, projectname })
  if (reply?.success) {
    // The name is stored before the reload, so that the page can begin with it. The message is
    // awaited because the reload would take it away.
    storeProjectName(projectname)
    await showAlert('修改成功')
    reloadPage()
  } else if (reply) {
    showAlert(reply.message)
  }
}

async function changeUser(): Promise<void> {
  if (!(await showConfirm({ message: '确认要切换用户？', no: '取消', yes: '确认' }))) return
  endSession()
  openPage('view/login')
}

function shareApp(): void {
  const description = '我正在使用 栖砚 ，赶紧跟我一起来体验！'
  runtime.share({ link: downloadPage, title: '栖砚-做最好的建设工具', description, content: description })
}

async function checkUpdate(): Promise<void> {
  const { version } = runtime
  const apptype = /iPhone|mac|iPod|iPad/.test(navigator.userAgent) ? 'ios' : 'android'
  const reply = await fGetData('checkUpdate', { apptype, version })
  if (!reply) return
  // The word that was sent also picks the part of the reply: for 'ios' that is `reply.ios`,
  // otherwise `reply.android`.
  const news = reply[apptype]
  if (!reply.success || !news) {
    showToast(`当前应用版本：${version}是最新版本`, { long: true })
    return
  }
  const text = `更新版本为:${news.version}\n更新内容：${news.descriptions}`
  // Here it ends with the notice; only the other branch goes on to a download.
  if (apptype === 'ios') {
    showAlert(text, '版本更新')
    return
  }
  await showAlert(`${text}\n点击确定转到下载页`, '版本更新')
  // If no address comes out of this, the page stays where it is.
  const download = webAddress(reply.android?.url)
  if (download) location.href = download
}

async function leave(): Promise<void> {
  const agreed = await showConfirm({
    title: '提示',
    message: '确认关闭当前窗口？',
    no: '取消',
    yes: '确定',
  })
  if (!agreed) return
  // The session ends first, since nothing after the exit can be counted on to run.
  endSession()
  runtime.exit()
}
