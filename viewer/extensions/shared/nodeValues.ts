import type { Model } from '../../foundation/Model'
import type { ObjectProperties } from '../../shared/properties'

/** A large model's answer comes in pieces of this many, so that the page can draw in between. */
const IDS_PER_REQUEST = 500

/** Display values by display name. Of equal names the first counts. */
export type NodeValues = ReadonlyMap<string, unknown>

/** Hands on the values of each id, in the order of `ids`. After `signal` has aborted, `visit` is not called again. */
export async function readNodes(
  model: Model,
  ids: number[],
  visit: (id: number, values: NodeValues) => void,
  signal: AbortSignal,
): Promise<void> {
  let onItsWay = ask(model, ids, 0)
  for (let from = 0; from < ids.length && !signal.aborted; from += IDS_PER_REQUEST) {
    const answer = onItsWay
    // The worker reads on while the page takes in what has come.
    onItsWay = ask(model, ids, from + IDS_PER_REQUEST)
    const records = await answer
    if (!records) continue
    const byId = new Map(records.map((record) => [record.dbId, record]))
    for (const id of ids.slice(from, from + IDS_PER_REQUEST)) {
      if (signal.aborted) return
      visit(id, valuesOf(byId.get(id)))
    }
  }
}

/** Null when the database has failed. */
function ask(model: Model, ids: number[], from: number): Promise<ObjectProperties[] | null> {
  const wanted = ids.slice(from, from + IDS_PER_REQUEST)
  if (wanted.length === 0) return Promise.resolve([])
  return new Promise((resolve) => {
    model.getBulkProperties(wanted, null, resolve, () => resolve(null))
  })
}

function valuesOf(record: ObjectProperties | undefined): NodeValues {
  const values = new Map<string, unknown>()
  for (const { displayName, displayValue } of record?.properties ?? []) {
    if (!values.has(displayName)) values.set(displayName, displayValue)
  }
  return values
}
