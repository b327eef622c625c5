import { computed, ref, shallowRef } from 'vue'
import { showAlert } from '../dialogs/dialogs'
import { runtime } from '../runtime/runtime'
import { drafts, keepDraft } from '../wayBack/keepDraft'
import { askSource } from './askSource'
import { dropPhoto, keepPhoto, recentPhotos, type UnsentPhoto } from './unsentPhotos'
import { compressForBatch, createUpload, NoAnswer, type Tell, uploadPhoto } from './upload'
import { whileBusy } from './whileBusy'

/** A page sends this many photos, from camera and gallery together. */
const MOST = 3

/** Photos picked together go out together, but not before this many milliseconds have passed. */
const BATCH_WAIT = 2000

interface Unsent extends UnsentPhoto {
  /** Its local address. */
  preview: string
  /** Known to the phone, if it has room. */
  id: Promise<number | undefined>
}

/** The photos that a page collects for what it is about to send. */
export class PagePhotos {
  private readonly draft = keepDraft('photos', { stored: [] as string[] })
  private readonly unsent = shallowRef<Unsent[]>([])
  /** Local addresses of stored photos, which need no network. */
  private readonly local = new Map<string, string>()

  /** Addresses to show, in the order picked: first those of stored photos. */
  readonly thumbnails = computed(() => [
    ...this.draft.stored.map((address) => this.local.get(address) ?? address),
    ...this.unsent.value.map(({ preview }) => preview),
  ])

  /** How many of the thumbnails stand for photos that got no answer and can be sent again. */
  readonly stuck = ref(0)

  /** Those that were there when the browser was closed, or the page thrown away. */
  private readonly found = recentPhotos().then((kept) => {
    const own = kept.filter((photo) => photo.drafts === drafts)
    const photos = own.map(({ id, photo, isAlone }) => ({
      id: Promise.resolve(id),
      photo,
      isAlone,
      preview: URL.createObjectURL(photo),
    }))
    this.unsent.value = [...photos, ...this.unsent.value]
    this.stuck.value += photos.length
  })

  /** Addresses of the stored photos, joined by ",". */
  get addresses(): string {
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
      if (photo) await this.store(async () => this.keep(photo, photo, true))
    } else if (source === 'gallery') {
      let surplus = false
      const photos = await runtime.pickPhotos(left, () => {
        surplus = true
      })
      if (photos.length > 0) await this.store(() => this.compressAll(photos))
      if (surplus) tooMany()
    }
  }

  remove(index: number): void {
    const { stored } = this.draft
    if (index < stored.length) stored.splice(index, 1)
    else this.drop([this.unsent.value[index - stored.length]])
  }

  /** Sends what the server lacks, if anything, and answers whether it has all photos then. */
  async storeAll(): Promise<boolean> {
    await this.found
    if (this.unsent.value.length > 0) await this.store()
    return this.unsent.value.length === 0
  }

  private store(prepare = async () => {}): Promise<void> {
    this.stuck.value = 0
    return whileBusy(async (tell) => {
      await prepare()
      const alone = this.unsent.value.filter(({ isAlone }) => isAlone)
      const together = this.unsent.value.filter(({ isAlone }) => !isAlone)
      for (const photos of [...alone.map((photo) => [photo]), together]) {
        if (photos.length > 0 && !(await this.send(photos, tell))) break
      }
      this.stuck.value = this.unsent.value.length
    })
  }

  /** Answers whether the line holds. */
  private async send(photos: Unsent[], tell: Tell): Promise<boolean> {
    try {
      const [{ photo, isAlone }] = photos
      const stored = isAlone
        ? [await uploadPhoto(photo, 'task/', tell)]
        : await createUpload(
            photos.map(({ photo }) => photo),
            tell,
          )
      for (const [index, address] of stored.entries()) {
        if (stored.length === photos.length) this.local.set(address, photos[index].preview)
      }
      this.drop(photos)
      this.draft.stored.push(...stored)
      return true
    } catch (failure) {
      showAlert((failure as Error).message)
      if (failure instanceof NoAnswer) return false
      this.drop(photos)
      return true
    }
  }

  private keep(photo: File, shown: File, isAlone: boolean): void {
    const id = keepPhoto(drafts, { photo, isAlone })
    this.unsent.value = [...this.unsent.value, { id, photo, preview: URL.createObjectURL(shown), isAlone }]
  }

  private drop(photos: Unsent[]): void {
    for (const { id } of photos) id.then(dropPhoto)
    this.unsent.value = this.unsent.value.filter((photo) => !photos.includes(photo))
    this.stuck.value = Math.min(this.stuck.value, this.unsent.value.length)
  }

  /** One photo after the other, since a decoded one takes some 48 MB. Those that can't be read are left out. */
  private async compressAll(photos: File[]): Promise<void> {
    const waited = new Promise((resolve) => setTimeout(resolve, BATCH_WAIT))
    for (const [index, photo] of photos.entries()) {
      try {
        this.keep(await compressForBatch(photo), photo, false)
      } catch (failure) {
        showAlert(`${(failure as Error).message}：第${index + 1}张（${photo.name}）`)
      }
    }
    if (this.unsent.value.length > 0) await waited
  }
}
