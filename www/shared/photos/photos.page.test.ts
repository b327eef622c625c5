/*
 * Drives the photo code in a browser, with the phone's camera and gallery and the network
 * replaced. `runtime.upload` records each form and answers like the server, while `pick` and
 * `capture` stub the phone's side and click through the source sheet. Drafts and kept photos
 * outlive a `PagePhotos`, so they are forgotten before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createApp, nextTick } from 'vue'
import { runtime } from '../runtime/runtime'
import { addUrl } from '../settings'
import { forgetDrafts } from '../wayBack/keepDraft'
import { PagePhotos } from './PagePhotos'
import PhotoPicker from './PhotoPicker.vue'
import { getModify } from './replacePhoto'
import { forgetPhotos } from './unsentPhotos'

/** What the resource server received, one entry an upload. */
let uploads: { path: string; form: FormData }[]

beforeEach(() => {
  forgetDrafts()
  forgetPhotos()
  uploads = []
  // A single upload is answered with one bare path, a batch with a list that names each address
  // after its form field: two files give "/static/file.jpg, /static/file1.jpg," and a line break.
  vi.spyOn(runtime, 'upload').mockImplementation(async (url, form) => {
    uploads.push({ path: url.slice(addUrl.length), form })
    return {
      status: 200,
      text: url.endsWith('uploadFile')
        ? 'task/one.jpg'
        : files(form)
            .map(([part]) => `/static/${part}.jpg`)
            // Servers write lists in their own way.
            .join(', ')
            .concat(',\r\n'),
    }
  })
})
afterEach(() => vi.restoreAllMocks())

async function picture(name: string, type = 'image/png', width = 40, height = 30): Promise<File> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type))
  return new File([blob as Blob], name, { type })
}

/**
 * A form can also hold texts, such as `name`, which are no files.
 */
const files = (form: FormData) =>
  [...form.entries()].filter((entry): entry is [string, File] => entry[1] instanceof File)

async function pick(photos: PagePhotos, ...picked: File[]): Promise<void> {
  vi.spyOn(runtime, 'pickPhotos').mockImplementation(async (max, tooMany) => {
    if (picked.length > max) tooMany()
    return picked.slice(0, max)
  })
  // Not awaited yet: it can't finish before the click below has chosen a source.
  const done = photos.getPictures()
  await page.getByText('从手机相册选择').click()
  await done
}

async function capture(photos: PagePhotos, photo: File): Promise<void> {
  vi.spyOn(runtime, 'takePhoto').mockResolvedValue(photo)
  const done = photos.getPictures()
  await page.getByText('拍照').click()
  await done
}

async function dismiss(text: string, button = '确认'): Promise<void> {
  await expect.element(page.getByText(text)).toBeVisible()
  await page.getByRole('button', { name: button }).click()
  // Waits until the dialog is gone, so that a second one with the same text isn't mistaken for it.
  await expect.element(page.getByText(text)).not.toBeVisible()
}

test('each pick sends its own photos, none too large, and a page holds three in all', async () => {
  const photos = new PagePhotos()
  // The second one is a long screenshot.
  await pick(photos, await picture('1#,2.png'), await picture('1#,2.png', 'image/png', 1080, 6000))
  await capture(photos, await picture('head.png', 'image/png', 4000, 3000))
  expect(uploads.map(({ path }) => path)).toEqual(['/file/uploadFileList', '/res/uploadFile'])
  expect(files(uploads[0].form).map(([part]) => part)).toEqual(['file', 'file1'])
  // Addresses from a batch are kept as the server wrote them, without the blanks and the trailing
  // comma; the single photo's path gets the server's address in front.
  expect(photos.addresses).toBe(`/static/file.jpg,/static/file1.jpg,${addUrl}/static/task/one.jpg`)

  const sent = uploads.flatMap(({ form }) => files(form).map(([, file]) => file))
  // Two of the picked files share a name, yet they must not overwrite each other on the server.
  expect(new Set(sent.map(({ name }) => name)).size).toBe(3)
  // Both "#" and "," become "_"; a comma in a name would split the joined list of addresses.
  for (const { name } of sent) expect(name).toMatch(/^(1__2|head)\d{4}_\d+_\d+_\d+_\d+.*\.jpg$/)
  const widths = await Promise.all(sent.map(async (file) => (await createImageBitmap(file)).width))
  // The small picture isn't enlarged. The long screenshot shrinks from 1080 to 705, and the photo
  // from 4000 to 1920.
  expect(widths).toEqual([40, 705, 1920])

  // With three thumbnails none are left to pick, so the alert comes without a source sheet.
  photos.getPictures()
  await dismiss('最多只能选择三个！')
  // Index 0 is a stored photo, so it leaves the draft. The new `PagePhotos` below starts from that
  // draft and shows plain addresses, as it has no local previews.
  photos.remove(0)
  await nextTick()
  // The phone has thrown the page away and loaded it again.
  expect(new PagePhotos().thumbnails.value).toEqual(['/static/file1.jpg', `${addUrl}/static/task/one.jpg`])
})

test('photos that are picked below a long text come into view', async () => {
  const photos = new PagePhotos()
  const form = document.createElement('form')
  // The form shows 300 of more than 1000 pixels, so the preview is out of sight unless the form
  // scrolls.
  form.style.cssText = 'height: 300px; overflow: auto'
  form.innerHTML = '<p style="height: 1000px"></p><div></div>'
  document.body.append(form)
  createApp(PhotoPicker, { photos }).mount(form.lastElementChild as Element)
  await capture(photos, await picture('head.png'))
  const preview = form.querySelector('img') as HTMLElement
  expect(preview.getBoundingClientRect().bottom).toBeLessThan(form.getBoundingClientRect().bottom)
  form.remove()
})

test('a batch waits for slow photos and leaves out those that cannot be read', async () => {
  const compress = runtime.compress
  vi.spyOn(runtime, 'compress').mockImplementation(async (...photo) => {
    // Compressions run one after the other, so two of them take 2400 ms and outlast the 2000 ms
    // that a batch waits at least.
    await new Promise((resolve) => setTimeout(resolve, 1200))
    return compress(...photo)
  })
  const photos = new PagePhotos()
  await pick(
    photos,
    await picture('a.png'),
    new File(['text'], 'b.png'),
    await picture('c.jpeg', 'image/jpeg'),
  )
  expect(files(uploads[0].form).map(([, { name }]) => name[0])).toEqual(['a', 'c'])
  // The number is the place among the picked photos, counted from 1, not among those that were
  // sent.
  await dismiss('图片压缩失败：第2张（b.png）')
})

test('when no photo can be read, nothing is sent', async () => {
  const photos = new PagePhotos()
  await pick(photos, new File(['text'], 'b.png'))
  await dismiss('图片压缩失败')
  // With nothing kept, `store` finds no group of photos to send.
  expect(uploads).toEqual([])
  expect(photos.thumbnails.value).toEqual([])
})

// Each of these is an answer, though not a usable one, so the photos are dropped instead of being
// kept for another try.
test.each([
  { status: 413, text: 'too large' },
  { status: 200, text: '<html><a href="/login">登录</a></html>' },
  { status: 200, text: '{"success":false,"path":"a/b"}' },
])('an upload answered with $status "$text" takes its thumbnails back', async (answer) => {
  const upload = vi.spyOn(runtime, 'upload').mockImplementation(async () => {
    // Looks while the upload is still running, when the busy layer must cover the page.
    await expect.element(page.getByRole('status')).toBeVisible()
    return answer
  })
  const photos = new PagePhotos()
  await capture(photos, await picture('head.png'))
  expect(upload).toHaveBeenCalled()
  await dismiss('图片上传失败')
  expect([photos.addresses, photos.thumbnails.value, document.querySelector('#Loading_addimg')]).toEqual([
    '',
    [],
    null,
  ])
})

test('photos that got no answer stay, and are sent again before the form is', async () => {
  // Whether or not the browser keeps them.
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('Refused', 'SecurityError')
  })
  const upload = vi.spyOn(runtime, 'upload').mockRejectedValue(new Error('offline'))
  const photos = new PagePhotos()
  await capture(photos, await picture('head.png'))
  await dismiss('图片上传失败')
  // The photo from the camera goes first and fails again, which ends the round before the batch is
  // tried. Hence one dialog, but two stuck photos.
  await pick(photos, await picture('a.png'))
  await dismiss('图片上传失败')
  expect([photos.addresses, photos.stuck.value, photos.thumbnails.value.length]).toEqual(['', 2, 2])
  upload.mockResolvedValue({ status: 200, text: 'task/one.jpg' })
  expect(await photos.storeAll()).toBe(true)
  // Both uploads got the same text: the single photo's path is completed, the batch's is taken as
  // it is.
  expect(photos.addresses).toBe(`${addUrl}/static/task/one.jpg,task/one.jpg`)
  expect(photos.stuck.value).toBe(0)
})

test('a replaced photo shows at once, then from its public address', async () => {
  vi.spyOn(runtime, 'pickPhotos').mockResolvedValue([await picture('photo.jpeg', 'image/jpeg')])
  const shown: string[] = []
  const done = getModify('old', (address) => shown.push(address))
  await page.getByText('从手机相册选择').click()
  await done
  // The preview comes before the upload, the public address after it.
  expect(shown).toEqual([expect.stringMatching(/^blob:/), `${addUrl}/static/task/one.jpg`])
  // Only jpg and png are made smaller; a jpeg travels as it is, with its name beside it.
  expect(uploads[0].form.get('name')).toMatch(/^photo\d{4}_/)
})

test('a photo that cannot be stored is sent again, or gives way to the old one', async () => {
  const upload = vi.spyOn(runtime, 'upload').mockRejectedValue(new Error('offline'))
  vi.spyOn(runtime, 'takePhoto').mockResolvedValue(await picture('head.png'))
  let shown = ''
  const done = getModify('old', (address) => {
    shown = address
  })
  await page.getByText('拍照').click()
  // The retry uploads the same file once more without asking for a source again.
  await dismiss('图片上传失败', '重试')
  await dismiss('图片上传失败', '取消')
  await done
  // The preview was shown in between; giving up brings back the address passed as `current`.
  expect(shown).toBe('old')
  expect(upload).toHaveBeenCalledTimes(2)
})
