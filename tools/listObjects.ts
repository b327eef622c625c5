/*
 * Loads a model package from disk through the viewer's own worker code and prints its objects as
 * an indented tree. The loader gets a `fetch` that reads local files and a `post` that catches the
 * package. The property files beside the package are then unzipped and, together with the
 * package's fragments, turned into the tree that `print` walks from the root.
 */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { InstanceTreeAccess } from '../viewer/shared/InstanceTreeAccess'
import type { Package } from '../viewer/shared/modelPackage'
import type { WorkerReply } from '../viewer/shared/protocol'
import { doLoadVkt } from '../viewer/worker/package/doLoadVkt'
import { buildObjectTree } from '../viewer/worker/properties/objectTree'
import { PropertyDatabase, type PropertyFiles } from '../viewer/worker/properties/PropertyDatabase'

/** Prints the object tree of a model package: `npx tsx tools/listObjects.ts data/models/house.vkt [word]`. */

const [file, word = ''] = process.argv.slice(2)
if (!file) {
  console.error('Name a package, and a word if you look for something: listObjects.ts house.vkt 墙')
  process.exit(1)
}

// Whoever reads may stop early, as `head` does.
process.stdout.on('error', () => process.exit())

/**
 * `print` reads this constant from the module, so it can only be called once the tree has been
 * read.
 */
const tree = await readTree(file)
print(tree.rootId, '')

function print(dbId: number, indent: string): void {
  const children: number[] = []
  tree.enumNodeChildren(dbId, (child) => children.push(child))
  const name = tree.name(dbId) ?? ''
  const count = children.length > 0 ? `${children.length} objects` : `${tree.getNumFragments(dbId)} parts`
  // The word filters only objects without children. Parents are printed regardless, to show where
  // a match belongs, and their count includes children that were filtered out.
  if (children.length > 0 || name.includes(word)) console.log(`${indent}${name} · ${count}`)
  for (const child of children) print(child, `${indent}  `)
}

/** Reads the files with the viewer's own readers. */
async function readTree(url: string): Promise<InstanceTreeAccess> {
  let vkt: Package | undefined
  const post = (reply: WorkerReply) => {
    if (reply && 'vkt' in reply) vkt = reply.vkt
  }
  const settings = { headers: {}, auth: false, viewing_url: '', vlt_url: '', queryParams: '' }
  const fetch = async (path: string) => readFileSync(path)
  await doLoadVkt({ operation: 'LOAD_VKT', url, ...settings }, { post, fetch })
  if (!vkt) throw new Error(`${url} could not be read`)
  // Paths in the package are relative to its own folder. Only the first path of each kind is read.
  const files = Object.entries(vkt.propertydb).map(([kind, [path]]) => [
    kind,
    gunzipSync(readFileSync(join(dirname(url), path))),
  ])
  const database = new PropertyDatabase(Object.fromEntries(files) as PropertyFiles)
  const roots = database.findRootNodes()
  const { instanceTreeStorage, rootId } = buildObjectTree(database, roots, vkt.fragments.fragId2dbId)
  // Compared with undefined because a plain truth test would also refuse a root whose id is 0.
  if (!instanceTreeStorage || rootId === undefined) throw new Error(`${url} has no object tree`)
  return new InstanceTreeAccess(instanceTreeStorage, rootId)
}
