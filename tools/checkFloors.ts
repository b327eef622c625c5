import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import ts from 'typescript'

/** The floors of the viewer, lowest first. Rooms on one floor don't know each other. */
const FLOORS = [
  ['shared'],
  ['worker', 'foundation'],
  ['scene'],
  ['render'],
  ['materials', 'loading', 'navigation'],
  ['tools'],
  ['engine'],
  ['core'],
  ['ui'],
  ['extensions'],
]
/** Runs by itself: what it knows reaches the page in messages. */
const ALONE = 'worker'
/** `index.ts`, `full.ts` and `namespace.ts`, which put the floors together. */
const ROOF = FLOORS.length
/** For the core and for host pages. */
const WHOLE_ENGINE = /\b(impl|Viewer3DImpl)\b/
/** Rooms in which no files import each other in a circle. */
const STRAIGHT = ['shared', 'materials', 'navigation', 'engine']

const floorOf = (room: string) => FLOORS.findIndex((rooms) => rooms.includes(room))

const faults: string[] = []
const imports = new Map<string, string[]>()
for (const name of readdirSync('viewer', { recursive: true, encoding: 'utf8' })) {
  if (!name.endsWith('.ts') || /\.(test|bench|d)\.ts$/.test(name)) continue
  const file = join('viewer', name)
  const text = readFileSync(file, 'utf8')
  const imported = ts.preProcessFile(text).importedFiles.map(({ fileName }) => fileName)
  for (const fileName of imported) {
    if (!mayImport(file, fileName)) faults.push(`${file} may not import ${fileName}`)
  }
  if (STRAIGHT.includes(name.split('/')[0])) {
    const files = imported.map((fileName) => `${join(dirname(file), fileName)}.ts`)
    imports.set(file, files)
    if (files.includes('viewer/engine/Viewer3DImpl.ts') && file !== 'viewer/engine/published.ts')
      faults.push(`${file} may not know the whole engine: see viewer/engine/Stage.ts`)
  }
  if (['ui', 'extensions'].includes(name.split('/')[0]) && WHOLE_ENGINE.test(text))
    faults.push(
      `${file} may know the engine only as the viewer's \`engine\`, by the members of ExtensionEngine.ts`,
    )
}
const circle = findCircle()
if (circle.length > 0) faults.push(`These import each other in a circle: ${circle.join(' → ')}`)
if (faults.length > 0) {
  console.error(faults.join('\n'))
  console.error('Each floor of the viewer imports only from those below it: see ARCHITECTURE.md.')
  process.exit(1)
}

/** One of them, its first file once more at the end. */
function findCircle(): string[] {
  const isTied = (file: string) => imports.get(file)?.some((other) => imports.has(other))
  for (let before = 0; before !== imports.size; ) {
    before = imports.size
    for (const file of imports.keys()) if (!isTied(file)) imports.delete(file)
  }
  const way: string[] = []
  let [next] = imports.keys()
  while (next && !way.includes(next)) {
    way.push(next)
    next = imports.get(next)?.find((file) => imports.has(file)) ?? ''
  }
  return next ? [...way.slice(way.indexOf(next)), next] : []
}

/** Imports of types count like all others. */
function mayImport(file: string, imported: string): boolean {
  const room = file.split('/')[1]
  if (!imported.startsWith('.'))
    return imported.split('/')[0] !== 'three' || file === 'viewer/foundation/three.ts'
  const [top, target, folder] = join(dirname(file), imported).split('/')
  // Texts and other files that are no code may lie anywhere.
  if (top !== 'viewer') return top === 'res'
  const from = room.endsWith('.ts') ? ROOF : floorOf(room)
  if (from < 0) return false
  if (target === room) return room !== 'extensions' || isOneExtension(file, folder)
  const to = floorOf(target)
  return to >= 0 && target !== ALONE ? to < from : from === ROOF
}

/** Extensions come and go one by one. What several of them need lies in `shared`. */
function isOneExtension(file: string, folder: string): boolean {
  const [, , own, ...inside] = file.split('/')
  return inside.length === 0 || folder === own || folder === 'shared'
}
