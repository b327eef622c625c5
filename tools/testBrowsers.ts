import { PlaywrightBrowserProvider, playwright } from '@vitest/browser-playwright'
import { type Browser, chromium, type LaunchOptions } from 'playwright'
import type { BrowserProviderOption, TestProject } from 'vitest/node'

/** A browser of its own for each worker: one browser draws all its pages in one thread, where they wait in line. */
export function testBrowsers(launchOptions: LaunchOptions): BrowserProviderOption {
  return { ...playwright(), providerFactory: (project) => new TestBrowsers(project, launchOptions) }
}

class TestBrowsers extends PlaywrightBrowserProvider {
  private readonly browsers: Browser[] = []
  private readonly launchOptions: LaunchOptions

  constructor(project: TestProject, launchOptions: LaunchOptions) {
    super(project, {})
    this.launchOptions = { ...launchOptions, headless: project.config.browser.headless }
  }

  /** A session is a worker. Its page opens in the context that is already there. */
  override async openPage(sessionId: string, url: string, options: { parallel: boolean }): Promise<void> {
    const browser = await chromium.launch(this.launchOptions)
    this.browsers.push(browser)
    this.contexts.set(sessionId, await browser.newContext())
    await super.openPage(sessionId, url, options)
  }

  override async close(): Promise<void> {
    await super.close()
    await Promise.all(this.browsers.map((browser) => browser.close()))
  }
}
