import { reactive } from 'vue'
import { showAlert } from '../dialogs'
import { runtime } from '../runtime/runtime'
import { askSource } from './askSource'
import { compressForBatch, createUpload, uploadPhoto } from './upload'
import { whileBusy } from './whileBusy'

/** A page sends this many photos, from camera and gallery together. */
const MOST = 3

/** Photos picked together go out together, but not before this many milliseconds have passed. */
const BATCH_WAIT = 2000

/** The photos that a page collects for what it is about to send. */
export class PagePhotos {
  /** Local addresses, in the order picked. */
  readonly thumbnails: string[] = reactive([])
  private readonly results: string[] = reactive([])

  /** Addresses of the stored photos, joined by ",". */
  get imgcon(): string {
    return this.results.join(',')
  }

  async getPictures(): Promise<void> {
    const left = MOST - this.thumbnails.length
    const tooMany = () => {
      showAlert('最多只能选择三个！')
    }
    if (left <= 0) return tooMany()
    const source = await askSource()
    if (source === 'camera') {
      const photo = await runtime.takePhoto()
      if (photo) await this.store(() => this.sendOne(photo))
    } else if (source === 'gallery') {
      let surplus = false
      const photos = await runtime.pickPhotos(left, () => {
        surplus = true
      })
      if (photos.length > 0) await this.store(() => this.sendBatch(photos))
      if (surplus) tooMany()
    }
  }

  /** Keeps what `send` answers. When it fails, the thumbnails that it added go again. */
  private store(send: () => Promise<string | undefined>): Promise<void> {
    const before = this.thumbnails.length
    return whileBusy(async () => {
      try {
        const result = await send()
        if (result !== undefined) this.results.push(result)
      } catch (failure) {
        this.thumbnails.splice(before).forEach(URL.revokeObjectURL)
        showAlert((failure as Error).message)
      }
    })
  }

  private sendOne(photo: File): Promise<string> {
    this.thumbnails.push(URL.createObjectURL(photo))
    return uploadPhoto(photo, 'task/')
  }

  /** One photo after the other, since a decoded one takes some 48 MB. Those that can't be read are left out. */
  private async sendBatch(photos: File[]): Promise<string | undefined> {
    const waited = new Promise((resolve) => setTimeout(resolve, BATCH_WAIT))
    const compressed: File[] = []
    for (const photo of photos) {
      try {
        compressed.push(await compressForBatch(photo))
        this.thumbnails.push(URL.createObjectURL(photo))
      } catch (failure) {
        showAlert((failure as Error).message)
      }
    }
    if (compressed.length === 0) return undefined
    await waited
    return createUpload(compressed)
  }
}
