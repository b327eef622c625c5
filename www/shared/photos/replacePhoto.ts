import { showAlert, showConfirm } from '../dialogs/dialogs'
import { myMessage, storeSetting } from '../people/session'
import { fGetData } from '../requests/fGetData'
import { runtime } from '../runtime/runtime'
import { askSource } from './askSource'
import { type Folder, NoAnswer, uploadPhoto } from './upload'
import { whileBusy } from './whileBusy'

/** Shows an address in the place of the picture that the user tapped. A preview's means nothing to other pages. */
type Show = (address: string, isPreview: boolean) => void

/** Replaces a record's photo: `show` gets the new one at once, and `current` again when it could not be stored. */
export function getModify(current: string, show: Show): Promise<void> {
  return replacePhoto(current, show, 'task/')
}

/** Replaces the user's avatar, here and in the account. */
export function getIcon(current: string, show: Show): Promise<void> {
  return replacePhoto(current, show, '/client/settings/icon/', async (icon) => {
    const { id: userid, nickname, email, phone: mobile } = myMessage
    const reply = await fGetData('setting', { userid, icon, nickname, email, mobile })
    if (reply?.success) storeSetting(reply, { icon })
    else if (reply) showAlert(reply.message)
    return !!reply?.success
  })
}

async function replacePhoto(
  current: string,
  show: Show,
  folder: Folder,
  accepted: (address: string) => Promise<boolean> = async () => true,
): Promise<void> {
  const photo = await pickOne()
  if (!photo) return
  const preview = URL.createObjectURL(photo)
  show(preview, true)
  show((await store(photo, folder, accepted)) ?? current, false)
  URL.revokeObjectURL(preview)
}

/** Answers the photo's address. */
async function store(
  photo: File,
  folder: Folder,
  accepted: (address: string) => Promise<boolean>,
): Promise<string | undefined> {
  try {
    return await whileBusy(async (tell) => {
      const address = await uploadPhoto(photo, folder, tell)
      return (await accepted(address)) ? address : undefined
    })
  } catch (failure) {
    const { message } = failure as Error
    // It may have just been taken, and exist nowhere else.
    if (failure instanceof NoAnswer && (await showConfirm({ message, no: '取消', yes: '重试' }))) {
      return store(photo, folder, accepted)
    }
    if (!(failure instanceof NoAnswer)) showAlert(message)
    return undefined
  }
}

async function pickOne(): Promise<File | undefined> {
  const source = await askSource()
  if (source === 'camera') return runtime.takePhoto()
  if (source === 'gallery') return (await runtime.pickPhotos(1, () => showAlert('最多只能选择一张！')))[0]
}
