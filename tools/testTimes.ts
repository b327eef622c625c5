import type { Reporter, TestCase, TestModule } from 'vitest/node'

const SLOWEST = 10

/** After a run of many files: which of them took longest, and which tests passed only when tried again. */
export class TestTimes implements Reporter {
  onTestRunEnd(files: readonly TestModule[]): void {
    const retried = files.flatMap((file) => [...file.children.allTests()].filter(neededAnotherTry))
    if (retried.length > 0) {
      console.log('\nTried more than once:')
      for (const test of retried) console.log(`  ${test.module.relativeModuleId} > ${test.fullName}`)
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

function neededAnotherTry(test: TestCase): boolean {
  return (test.diagnostic()?.retryCount ?? 0) > 0
}
