import { build } from 'vite'
import { BROWSERS } from './browsers.ts'

export interface ClassicScript {
  code: string
  /** Of the libraries inside, which ask for them to go along. */
  licences: string
}

/** One script without imports, which a page or a worker can start from any address. */
export async function buildClassicScript(entry: string, name: string): Promise<ClassicScript> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      write: false,
      ...BROWSERS,
      license: { fileName: 'licences.md' },
      lib: { entry, formats: ['iife'], name },
    },
  })
  const [{ output }] = [result].flat() as { output: { code?: string; source?: string }[] }[]
  return {
    code: output.find(({ code }) => code !== undefined)?.code ?? '',
    licences: output.find(({ source }) => source !== undefined)?.source ?? '',
  }
}
