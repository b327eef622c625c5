/*
 * Checks where the header's arrow and the phone's back key lead, in a browser and in a phone's
 * shell, whose functions are imitated by an object on `window`. The Escape key plays the back key
 * in the browser. `WAYS` lists the expected targets, and `leave` tries one page in one way with
 * the login page as the entry before it. The last two tests look at the history after signing in
 * and at pages the browser has kept.
 */
import { expect, test } from 'vitest'
import { openPhone, pressBack, servers, walkIntoProject } from './phone'

test("in a phone's shell the back key closes a layer of every page, and then ends the app", async () => {
  const phone = await openPhone()
  await phone.addInitScript(() => {
    // Does nothing until the page hands over its own function through `onBackKey`. That is put
    // into this same object, so `window.keys` sees it too.
    const keys = { press: () => {} }
    Object.assign(window, {
      keys,
      phoneRuntime: {
        ready: Promise.resolve(),
        extras: new Map(),
        get: async (url: string) => ({ status: 200, text: await (await fetch(url)).text() }),
        onBackKey: (run: () => void) => Object.assign(keys, { press: run }),
        // The end of the app is made visible as a text that the test can look for.
        exit: () => document.body.append('已退出'),
      },
    })
  })
  const press = () => phone.evaluate(() => (window as unknown as { keys: { press(): void } }).keys.press())
  await phone.goto('/view/login.html')
  await phone.getByRole('button', { name: '注册账号' }).tap()
  const agreement = phone.getByRole('dialog')
  await agreement.waitFor()
  await press()
  await agreement.waitFor({ state: 'hidden' })
  // The first press may only close the dialog; the app must still be running.
  expect(await phone.getByText('已退出').count()).toBe(0)
  await press()
  await phone.getByText('已退出').waitFor()
})

const HOME = '/slip.html?x=1'
const ME = '/slip.html?x=4'
const STEP = '/view/login.html'

/** Where the header's arrow and the phone's back key lead; "one page back" is the login page here. */
const WAYS = [
  [HOME, HOME, 'cyPage contract capital cost blueprint supplier'],
  [ME, ME, 'item role apply personal feedback'],
  [ME, STEP, 'aboutUs'],
  [STEP, STEP, 'cyPageDet addMatter capitalDet addCapital costDet addCost'],
  [STEP, STEP, 'supplierDet supplierDets register amendPas'],
]

test('the arrow and the back key of every page lead where they should', async () => {
  const { projectNo } = await servers.addProject({ projectName: '返回测试', members: [{ name: '王丽' }] })
  const phone = await openPhone()
  await phone.goto(STEP)
  // Storage belongs to the site of the open page, so one has to be loaded before a signed-in user
  // can be written into it.
  await phone.evaluate((item) => {
    localStorage.setItem('myData', '{}')
    localStorage.setItem('item', item)
    localStorage.setItem('myMessage', '{}')
  }, JSON.stringify({ projectNo }))
  const leave = async (page: string, how: () => Promise<void>) => {
    // Opened anew each time, so that one page back is the login page, whatever the previous round
    // left behind.
    await phone.goto(STEP)
    await phone.goto(`/view/${page}.html`)
    await phone.getByLabel('返回').waitFor()
    await how()
    // Only the new address matters, so there is no wait for the page to load.
    await phone.waitForURL((url) => !url.pathname.startsWith(`/view/${page}`), { waitUntil: 'commit' })
    // Cuts off the origin and leaves path and query, such as /slip.html?x=1, in the form that
    // `WAYS` uses.
    return phone.url().slice(new URL(phone.url()).origin.length)
  }
  for (const [arrow, key, pages] of WAYS) {
    for (const page of pages.split(' ')) {
      expect(await leave(page, () => phone.getByLabel('返回').tap()), `arrow of ${page}`).toBe(arrow)
      expect(await leave(page, () => phone.keyboard.press('Escape')), `back key of ${page}`).toBe(key)
    }
  }
})

test('whoever has signed in leaves the app with the back key', async () => {
  const { members } = await servers.addProject({ projectName: '返回测试', members: [{ name: '王丽' }] })
  const phone = await openPhone()
  await walkIntoProject(phone, members[0])
  // With no entry before the current one, the back key has nowhere to go but out of the app.
  const isFirst = () => phone.evaluate(() => !navigation.canGoBack)
  expect(await isFirst()).toBe(true)
  await phone.getByRole('button', { name: '个人信息' }).tap()
  await phone.getByLabel('昵称').waitFor()
  await pressBack(phone)
  await phone.getByText('您好，').waitFor()
  // Looking at another page and returning must end on that same first entry, not on a new one
  // behind it.
  expect(await isFirst()).toBe(true)
})

test('a page that the browser kept shows what it showed, unless somebody else has signed in', async () => {
  const phone = await openPhone()
  await phone.addInitScript(() => {
    // `persisted` is true only for a page brought back as it was, not loaded again. The mark is
    // put into the session's storage, where it outlasts the page.
    addEventListener('pageshow', ({ persisted }) => persisted && sessionStorage.setItem('kept', 'yes'))
  })
  await phone.goto('/view/login.html')
  const name = phone.getByPlaceholder('请输入用户名')
  await name.fill('old')
  for (const [user, shown] of [
    ['', 'old'],
    ['{}', ''],
  ]) {
    await phone.getByRole('link', { name: '忘记密码' }).tap()
    await phone.getByText('修改密码').waitFor()
    // The stored user changes while the login page lies in the browser's cache, so on its return
    // that page has to compare and drop the typed name.
    if (user) await phone.evaluate((text) => localStorage.setItem('myData', text), user)
    await phone.getByLabel('返回').tap()
    await expect.poll(() => phone.evaluate(() => sessionStorage.getItem('kept'))).toBe('yes')
    await expect.poll(() => name.inputValue()).toBe(shown)
  }
})
