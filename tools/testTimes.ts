import type { Reporter, TestCase, TestModule } from 'vitest/node'
import { NO_BROWSER } from './withoutBrowser.ts'

const SLOWEST = 10

/**
 * After a run: what the machine lacked for some tests, which ones passed only when tried again and why, and which of many files
 * took longest. A run without a browser fails, because it proves too little.
 */
export class TestTimes implements Reporter {
  onTestRunEnd(files: readonly TestModule[]): void {
    const tests = files.flatMap((file) => [...file.children.allTests()])
    for (const reason of new Set(tests.map(whySkipped))) {
      if (!reason) continue
      console.log(`\nNot run, because ${reason}:`)
      for (const test of tests) if (whySkipped(test) === reason) console.log(`  ${nameOf(test)}`)
      if (reason === NO_BROWSER) process.exitCode = 1
    }
    const retried = tests.filter(neededAnotherTry)
    if (retried.length > 0) {
      console.log('\nTried more than once:')
      for (const test of retried) {
        console.log(`  ${nameOf(test)}`)
        for (const { message, diff = '' } of test.result().errors ?? []) {
          console.log(`${message}\n${diff}`.trimEnd().replace(/^/gm, '    '))
        }
      }
    }
    if (files.length <= SLOWEST) return
    const times = files.map((file) => ({
      name: file.relativeModuleId,
      seconds: file.diagnostic().duration / 1000,
    }))
    console.log('\nSlowest files:')
    for (const { name, seconds } of times.sort((a, b) => b.seconds - a.seconds).slice(0, SLOWEST)) {
      console.log(`${seconds.toFixed(0).padStart(6)} s  ${name}`)
    }
  }
}

function nameOf(test: TestCase): string {
  return `${test.module.relativeModuleId} > ${test.fullName}`
}

function whySkipped(test: TestCase): string | undefined {
  const result = test.result()
  return result.state === 'skipped' ? result.note : undefined
}

function neededAnotherTry(test: TestCase): boolean {
  return (test.diagnostic()?.retryCount ?? 0) > 0
}
