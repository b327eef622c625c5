import { showAlert } from '../dialogs/dialogs'
import { myMessage, storeSetting } from '../people/session'
import { fGetData } from '../requests/fGetData'
import { runtime } from '../runtime/runtime'
import { askSource } from './askSource'
import { type Folder, uploadPhoto } from './upload'
import { whileBusy } from './whileBusy'

/** Puts an address into the picture that the user tapped. */
type Show = (address: string) => void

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
  show(preview)
  await whileBusy(async (tell) => {
    try {
      const address = await uploadPhoto(photo, folder, tell)
      show((await accepted(address)) ? address : current)
    } catch (failure) {
      show(current)
      showAlert((failure as Error).message)
    }
  })
  URL.revokeObjectURL(preview)
}

async function pickOne(): Promise<File | undefined> {
  const source = await askSource()
  if (source === 'camera') return runtime.takePhoto()
  if (source === 'gallery') return (await runtime.pickPhotos(1, () => showAlert('最多只能选择一张！')))[0]
}
