/*
 * Answers with the app's fixed texts and banners, tells phones about updates and takes in
 * feedback. Only `addFeedBack` looks up an account and writes to the data. The others reply from
 * constants, with the origin of the request put before the addresses of banners and downloads.
 */
import { accountByMobile, field, type Handler, Refusal, toStored } from './question'

/** The newest app that phones can have. */
const NEWEST = { version: '1.0.3', descriptions: '优化照片上传速度，修复已知问题。' }

const BANNERS = ['banner-site', 'banner-homes', 'banner-safety']

export const getBanner: Handler = ({ origin }) => ({
  listBanner: BANNERS.map((name) => ({ image: `${origin}/static/site/${name}.png` })),
})

export const checkUpdate: Handler = (question) => {
  const isNewer = compareVersions(NEWEST.version, field(question, 'version')) > 0
  // Overrules the `success: true` that `answer` would give. Here it means that a newer version
  // exists, so a phone that has 1.0.3 gets false.
  const success = { success: isNewer }
  // Any type other than `ios` gets the android reply, the only one with an address for the
  // download.
  if (field(question, 'apptype') === 'ios') return { ...success, ios: NEWEST }
  return { ...success, android: { ...NEWEST, url: `${question.origin}/` } }
}

/**
 * Compares runs of digits as numbers, so 1.0.10 comes after 1.0.9. As plain text it would come
 * before.
 */
function compareVersions(one: string, other: string): number {
  return one.localeCompare(other, 'en', { numeric: true })
}

export const getUploadContact: Handler = () => ({
  uploadContact:
    '请将文件发送至 wenjian@pellaro.example，注明项目编号和文件类别，资料员将在一个工作日内上传。',
})

export const addFeedBack: Handler = (question) => {
  const account = accountByMobile(question, field(question, 'mobile'))
  if (!account) throw new Refusal('用户不存在')
  const content = field(question, 'content')
  const images = field(question, 'images')
  // Words or pictures alone are enough, but blanks do not count as words.
  if (content.trim() === '' && images === '') throw new Refusal('请输入遇到的问题或建议')
  question.data.feedback.push({ userId: account.id, content, images: toStored(images, question) })
  return undefined
}

export const getAboutUs: Handler = () => ({
  aboutus: `
<p>栖砚是面向建筑工程现场的项目管理工具。进度、安全、质量、物资、合同、资金、成本、图纸和供应商，都在一部手机里记录和查阅。</p>
<p>项目成员按角色分工：现场人员随手拍照上传，管理人员随时掌握情况，图纸与三维模型打开即看。</p>`,
})

export const getDisclaimer: Handler = () => ({
  disclaimer: `
<p>欢迎使用栖砚。注册前请仔细阅读本协议；点击“同意”即表示您接受以下全部条款。</p>
<h4>一、账号</h4>
<p>1. 您以本人手机号码注册，手机号码即登录账号，姓名应与本人一致，以便项目成员识别。</p>
<p>2. 请妥善保管密码。在新设备上登录时，需要通过短信验证码确认身份。</p>
<h4>二、项目与资料</h4>
<p>1. 您加入项目后，项目管理员为您分配角色，角色决定您可以查看和填写的内容。</p>
<p>2. 您上传的文字、照片和文件归所属项目使用。请勿上传与工程无关或侵犯他人权益的内容。</p>
<p>3. 合同、资金和成本等信息仅供项目内部使用，未经许可不得向外提供。</p>
<h4>三、个人信息</h4>
<p>我们仅为登录、联系和记录署名使用您的姓名、手机号码、邮箱和头像，项目成员可以在通讯录中看到您的姓名、角色和手机号码。</p>
<h4>四、服务</h4>
<p>1. 我们会尽力保证服务稳定，因网络、设备维护等原因造成的中断，将尽快恢复。</p>
<p>2. 现场安全与工程质量以国家规范和项目管理制度为准，本软件的记录不能代替法定的检查和验收。</p>
<h4>五、协议的变更</h4>
<p>协议内容如有调整，将在本页公布。继续使用即视为接受调整后的协议。</p>`,
})
