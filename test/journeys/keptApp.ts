import type { Page } from 'playwright'
import { build } from 'vite'
import { inject, onTestFinished, vi } from 'vitest'
import { Front } from '../fixtures/Front'
import { ask, enterProject, openPhone, servers } from './phone'

export const LIST = '/view/cyPage.html?type=%E8%BF%9B%E5%BA%A6'

/** Builds the app with other words in some files. */
export async function buildChanged(
  changes: Record<string, readonly [from: string, to: string]>,
  { outDir, base }: { outDir: string; base?: string },
): Promise<void> {
  vi.stubEnv('NODE_ENV', 'production')
  await build({
    configFile: 'vite.config.ts',
    logLevel: 'warn',
    // No setting of the environment begins like this: tests never talk to real servers.
    envPrefix: 'TEST_ONLY_',
    plugins: [
      {
        name: 'changed',
        enforce: 'pre',
        transform: (code, id) => {
          const file = Object.keys(changes).find((file) => id.endsWith(file))
          return file && code.replace(...changes[file])
        },
      },
    ],
    base,
    build: { outDir },
  })
  vi.unstubAllEnvs()
}

export async function openFront(): Promise<Front> {
  const front = new Front(inject('site'))
  await front.open()
  onTestFinished(() => front.close())
  return front
}

/** A phone that has kept the app, whose user works in a project with one task. */
export async function phoneWithApp(headers: Front['headers'] = {}, standIn?: Front['standIn']) {
  const front = await openFront()
  Object.assign(front, { headers, standIn })
  const { projectNo: projectno, members } = await servers.addProject({
    projectName: '地下室',
    members: [{ name: '高峰' }, { name: '孙丽' }],
    tasks: [{ title: '旧任务', content: '早已完成' }],
  })
  const phone = await openPhone(front.address)
  await enterProject(phone, members[0])
  await phone.evaluate(() => navigator.serviceWorker.ready)
  // Browsers throw away what they keep on their own account.
  const browser = await phone.context().newCDPSession(phone)
  await browser.send('Network.clearBrowserCache')
  return { phone, front, projectno, members }
}

/**
 * As phones do with workers that have nothing to do. In a browser that a tool looks into they go on, and while another
 * one waits for their place, Chromium can lose the next page's request, or leave that one waiting for good.
 */
export async function endWorkers(phone: Page): Promise<void> {
  const browser = await phone.context().newCDPSession(phone)
  await browser.send('ServiceWorker.enable')
  await browser.send('ServiceWorker.stopAllWorkers')
}

export async function tasksOf(projectno: string): Promise<{ title: string; content: string }[]> {
  const query = { projectno, type: '进度', pageindex: 1, pagesize: 9 }
  const reply = await ask<{ dataList: { content: { title: string; content: string }[] } }>(
    'getTaskList',
    query,
  )
  return reply.dataList.content
}
