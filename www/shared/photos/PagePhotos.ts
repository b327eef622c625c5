import { computed, reactive } from 'vue'
import { showAlert } from '../dialogs/dialogs'
import { runtime } from '../runtime/runtime'
import { keepDraft } from '../wayBack/keepDraft'
import { askSource } from './askSource'
import { compressForBatch, createUpload, type Tell, uploadPhoto } from './upload'
import { whileBusy } from './whileBusy'

/** A page sends this many photos, from camera and gallery together. */
const MOST = 3

/** Photos picked together go out together, but not before this many milliseconds have passed. */
const BATCH_WAIT = 2000

/** The photos that a page collects for what it is about to send. */
export class PagePhotos {
  private readonly draft = keepDraft('photos', { stored: [] as string[] })
  /** Local addresses of photos that are on their way. */
  private readonly leaving: string[] = reactive([])
  /** Local addresses of stored photos, which need no network. */
  private readonly local = new Map<string, string>()

  /** Addresses to show, in the order picked. */
  readonly thumbnails = computed(() => [
    ...this.draft.stored.map((address) => this.local.get(address) ?? address),
    ...this.leaving,
  ])

  /** Addresses of the stored photos, joined by ",". */
  get imgcon(): string {
    return this.draft.stored.join(',')
  }

  async getPictures(): Promise<void> {
    const left = MOST - this.thumbnails.value.length
    const tooMany = () => {
      showAlert('最多只能选择三个！')
    }
    if (left <= 0) return tooMany()
    const source = await askSource()
    if (source === 'camera') {
      const photo = await runtime.takePhoto()
      if (photo) await this.store((tell) => this.sendOne(photo, tell))
    } else if (source === 'gallery') {
      let surplus = false
      const photos = await runtime.pickPhotos(left, () => {
        surplus = true
      })
      if (photos.length > 0) await this.store((tell) => this.sendBatch(photos, tell))
      if (surplus) tooMany()
    }
  }

  remove(index: number): void {
    this.draft.stored.splice(index, 1)
  }

  /** Keeps the photos whose addresses `send` answers. */
  private store(send: (tell: Tell) => Promise<string[]>): Promise<void> {
    return whileBusy(async (tell) => {
      let stored: string[] = []
      try {
        stored = await send(tell)
      } catch (failure) {
        showAlert((failure as Error).message)
      }
      const previews = this.leaving.splice(0)
      for (const [index, address] of stored.entries()) {
        if (stored.length === previews.length) this.local.set(address, previews[index])
      }
      this.draft.stored.push(...stored)
    })
  }

  private async sendOne(photo: File, tell: Tell): Promise<string[]> {
    this.leaving.push(URL.createObjectURL(photo))
    return [await uploadPhoto(photo, 'task/', tell)]
  }

  /** One photo after the other, since a decoded one takes some 48 MB. Those that can't be read are left out. */
  private async sendBatch(photos: File[], tell: Tell): Promise<string[]> {
    const waited = new Promise((resolve) => setTimeout(resolve, BATCH_WAIT))
    const compressed: File[] = []
    for (const photo of photos) {
      try {
        compressed.push(await compressForBatch(photo))
        this.leaving.push(URL.createObjectURL(photo))
      } catch (failure) {
        showAlert((failure as Error).message)
      }
    }
    if (compressed.length === 0) return []
    await waited
    return (await createUpload(compressed, tell)).split(',')
  }
}
