/*
 * Loads the property database once and answers requests from it. The handlers share one promise:
 * whichever request first names the files starts the load, and the rest wait for the same result.
 * Loading tries the listed or zipped names, then the plain ones, and accepts only a complete set.
 * Replies carry the `cbId` of their request; when the load fails, the handler rejects instead of
 * posting a result.
 */
import { ErrorCodes } from '../../shared/errorCodes'
import { LoadFailure } from '../../shared/LoadFailure'
import type { PropertyDbFileList } from '../../shared/modelPackage'
import type {
  AttributesRequest,
  ExternalIdsRequest,
  ObjectTreeRequest,
  PropertiesRequest,
  PropertyRequest,
  SearchRequest,
} from '../../shared/protocol'
import { requestError } from '../failures'
import type { Handler, WorkerSide } from '../WorkerSide'
import { buildObjectTree } from './objectTree'
import { PropertyDatabase, type PropertyFiles } from './PropertyDatabase'

/** Names that a package uses when it does not say where its property files are; plain ones are tried next. */
const FILE_NAMES: Record<keyof PropertyFiles, string> = {
  attrs: 'objects_attrs.json',
  values: 'objects_vals.json',
  avs: 'objects_avs.json',
  offsets: 'objects_offs.json',
  ids: 'objects_ids.json',
}

/**
 * The roots are kept with the database, so that a further tree request need not search for them
 * again.
 */
interface LoadedDatabase {
  database: PropertyDatabase
  roots: number[]
}

/**
 * Answers everything about properties. The first request that names the files loads them, for the life of the
 * worker; requests that come meanwhile wait, and a failed load stays failed.
 */
export function createPropertyHandlers() {
  let loading: Promise<LoadedDatabase> | undefined

  function load(request: PropertyRequest, side: WorkerSide): Promise<LoadedDatabase> {
    // The promise is stored before anything is awaited, so two requests in a row can't start two
    // loads. Once it is set, the address and file list of later requests are ignored.
    if (!loading && 'propertydb' in request && request.propertydb) {
      loading = loadDatabase(request.url, request.propertydb, side)
    }
    // This rejection is not stored in `loading`: a later request that names the files can still
    // load them.
    return loading ?? Promise.reject(new Error('No property files were named yet'))
  }

  const doObjectTreeParse: Handler<ObjectTreeRequest> = async (request, side) => {
    const { database, roots } = await load(request, side)
    const result = buildObjectTree(database, roots, request.fragToDbId, request.fragBoxes)
    const { instanceTreeStorage: tree, instanceBoxes } = result
    // These buffers go along to be moved instead of copied. That costs nothing here, as the tree
    // is built anew for each request. A new array in the storage must be added to this list, and
    // no buffer may stand in it twice.
    const moved = tree
      ? [tree.nodes, tree.children, tree.dbIdToIndex, tree.names, tree.nameSuffixes].map(
          ({ buffer }) => buffer,
        )
      : []
    // There are boxes only if the request brought fragment boxes and a tree came out.
    if (instanceBoxes) moved.push(instanceBoxes.buffer)
    side.post({ cbId: request.cbId, result }, moved as ArrayBuffer[])
  }

  const doPropertyGet: Handler<PropertiesRequest> = async (request, side) => {
    const { database } = await load(request, side)
    // `dbIds` wins over `dbId`. In a list, objects without a result are dropped, so answers must
    // be matched by their id and not by position: 2 and 77 may give one entry. A single id gives
    // its result as it is, outside a list.
    const { cbId, dbId = -1, dbIds, propFilter } = request
    const result = dbIds
      ? dbIds.flatMap((id) => database.getObjectProperties(id, propFilter) ?? [])
      : database.getObjectProperties(dbId, propFilter)
    side.post({ cbId, result })
  }

  const doPropertySearch: Handler<SearchRequest> = async (request, side) => {
    const { database } = await load(request, side)
    const result = database.bruteForceSearch(request.searchText, request.attributeNames)
    side.post({ cbId: request.cbId, result })
  }

  const doBuildExternalIdMapping: Handler<ExternalIdsRequest> = async (request, side) => {
    const { database } = await load(request, side)
    side.post({ cbId: request.cbId, result: database.getExternalIdMapping() })
  }

  const doAttributeToIdMap: Handler<AttributesRequest> = async (request, side) => {
    const { database } = await load(request, side)
    side.post({ cbId: request.cbId, result: database.getAttributeToIdMap() })
  }

  return {
    GET_OBJECT_TREE: doObjectTreeParse,
    GET_PROPERTIES: doPropertyGet,
    SEARCH_PROPERTIES: doPropertySearch,
    BUILD_EXTERNAL_ID_MAPPING: doBuildExternalIdMapping,
    ATTRIBUTES_MAP: doAttributeToIdMap,
  }
}

async function loadDatabase(
  url: string,
  listed: PropertyDbFileList,
  side: WorkerSide,
): Promise<LoadedDatabase> {
  // Only the first listed path counts, with its backslashes turned into slashes; a kind without
  // one gets its zipped name, such as `objects_attrs.json.gz`.
  const listedOrZipped = (kind: keyof PropertyFiles) =>
    listed[kind][0]?.replaceAll('\\', '/') ?? `${FILE_NAMES[kind]}.gz`
  // The second round starts only when the first was incomplete, and fetches all five by plain
  // name, even those that had arrived or were listed.
  const files =
    (await fetchFiles(url, listedOrZipped, side)) ?? (await fetchFiles(url, (kind) => FILE_NAMES[kind], side))
  if (!files) throw new Error('The property files are missing')
  const database = new PropertyDatabase(files)
  return { database, roots: database.findRootNodes() }
}

/**
 * All five files or nothing: two databases must not mix. What is not there is no failure worth a report, and a server
 * that says nothing is not asked for other names.
 */
async function fetchFiles(
  url: string,
  nameOf: (kind: keyof PropertyFiles) => string,
  side: WorkerSide,
): Promise<PropertyFiles | undefined> {
  const kinds = Object.keys(FILE_NAMES) as (keyof PropertyFiles)[]
  // Waits for all five, so that each refusal can be reported; `Promise.all` would give up at the
  // first. Answers keep the order of `kinds`, which the index below relies on.
  const answers = await Promise.allSettled(kinds.map((kind) => side.fetch(url + nameOf(kind))))
  const files: Partial<PropertyFiles> = {}
  answers.forEach((answer, i) => {
    if (answer.status === 'fulfilled') files[kinds[i]] = answer.value
    else if (answer.reason.args?.isSilent) throw answer.reason
    else if (!isMissing(answer.reason)) side.post(requestError(answer.reason))
  })
  // Four files of five count as none.
  return Object.keys(files).length === kinds.length ? (files as PropertyFiles) : undefined
}

/**
 * An error that is no `LoadFailure` counts as missing too and goes unreported; a refused access
 * does not.
 */
function isMissing(reason: unknown): boolean {
  return !(reason instanceof LoadFailure) || reason.code === ErrorCodes.NETWORK_FILE_NOT_FOUND
}
