import type { IncomingMessage, ServerResponse } from 'node:http'
import { basename } from 'node:path'
import { json } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'
import { answer, isApiPath } from './api/answer'
import { FOR_EVERY_PAGE } from './everyPage'
import { packer } from './packed'
import type { SmsService } from './sms'
import {
  appFile,
  controllerFile,
  demoFile,
  fileBelow,
  modelFile,
  SITE_FILES,
  sendFile,
  viewerFile,
} from './staticFiles'
import type { Store } from './store'
import { CONTROL_OPERATIONS, type TestControl } from './TestControl'
import { keepPhotos, readUpload, UPLOAD_PATHS, type Upload, UploadRefusal } from './uploads'

export interface Servers {
  store: Store
  sms: SmsService
  /** Only where tests use the servers. */
  control?: TestControl
}

interface Reply {
  status: number
  /** A text is sent as it is, everything else as JSON. */
  body: unknown
}

interface Call {
  path: string
  fields: ReadonlyMap<string, string>
  /** This server's address as the asking phone knows it. */
  origin: string
  /**
   * Set only for the upload paths, and its presence is what makes a call store photos instead of
   * asking the API.
   */
  upload?: Upload
}

const SMS = '/sms/'
const CONTROL = '/control/'
const STATIC = '/static/'

/** Characters of an answer. A shorter one takes a single packet anyway. */
const WORTH_PACKING = 1000

export async function respond(
  request: IncomingMessage,
  response: ServerResponse,
  servers: Servers,
): Promise<void> {
  // The request carries only path and query, so a made-up host completes the address for the
  // parser.
  const url = new URL(`http://outside${request.url}`)
  // Decoding comes after parsing, so an encoded question mark stays part of the path:
  // /static/a%3Fb.png asks for "a?b.png", not for "a" with a query.
  const path = decoded(url.pathname)
  // Without a control the prefix means nothing, and the path is treated like any other.
  if (servers.control && path.startsWith(CONTROL)) {
    return send(response, await controlled(servers.control, path.slice(CONTROL.length), request))
  }

  // Set before any branch below answers, so that files, refusals and the empty reply to OPTIONS
  // carry them too.
  for (const [name, value] of Object.entries(FOR_EVERY_PAGE)) response.setHeader(name, value)
  if (request.method === 'OPTIONS') return send(response, { status: 204, body: '' })
  if (!isApiPath(path) && !path.startsWith(SMS) && !UPLOAD_PATHS.has(path)) {
    return sendFileAt(path, response, servers.store)
  }
  // For a field repeated in the query the last value wins, because a Map keeps one value for each
  // name.
  const call: Call = {
    path,
    fields: new Map(url.searchParams),
    origin: `http://${request.headers.host}`,
  }
  try {
    // Read inside the try, so that a refused upload becomes a reply with its own status. Other
    // failures go on to the caller.
    if (UPLOAD_PATHS.has(path)) call.upload = await readUpload(request)
    // The order counts: when a test has ordered a reply, the call is not carried out and nothing
    // is stored.
    send(response, (await disturbed(call, servers)) ?? carriedOut(call, servers))
  } catch (failure) {
    if (!(failure instanceof UploadRefusal)) throw failure
    send(response, { status: failure.status, body: failure.message })
  }
}

/** Nothing can be found at a path that is no text. */
function decoded(path: string): string {
  // A malformed escape such as "%E4" alone makes decodeURIComponent throw; the path is then used
  // as it came.
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}

function carriedOut({ path, fields, origin, upload }: Call, { store, sms }: Servers): Reply {
  if (path.startsWith(SMS)) return sms.answer(path.slice(SMS.length), fields)
  if (!upload) return { status: 200, body: answer(path, { fields, origin }, store) }
  const most = UPLOAD_PATHS.get(path) ?? 0
  const paths = keepPhotos(upload, store.files, most)
  const isList = most > 1
  // The path's limit, not the number of photos sent, decides the form: a limit above 1 gives full
  // addresses joined by commas, even for one photo, and a limit of 1 gives the bare stored path.
  return { status: 200, body: isList ? paths.map((path) => publicAddress(origin, path)).join(',') : paths[0] }
}

function publicAddress(origin: string, stored: string): string {
  // One leading slash is dropped because the prefix already ends in one: "/a.jpg" and "a.jpg" both
  // end as "/static/a.jpg".
  return `${origin}${STATIC}${stored.replace(/^\//, '')}`
}

/** What a test has ordered for this request in place of its answer. */
async function disturbed({ path, fields, upload }: Call, { control }: Servers): Promise<Reply | undefined> {
  // The name is the "action" field or else the last part of the path, so "/sms/send" is heard as
  // "send". An upload's own fields take the place of those in the query.
  const order = control?.hear({
    name: fields.get('action') ?? basename(path),
    path,
    fields: Object.fromEntries(upload?.fields ?? fields),
    files: upload?.photos.map(({ part, name, bytes }) => ({ part, name, size: bytes.length })),
  })
  if (order?.delay) await setTimeout(order.delay)
  // An order with nothing but a delay holds the request back and then lets the real answer
  // through.
  if (order?.status === undefined && order?.reply === undefined) return undefined
  return { status: order.status ?? 200, body: order.reply ?? '' }
}

async function controlled(control: TestControl, name: string, request: IncomingMessage): Promise<Reply> {
  // Looking the name up in the list keeps the call below to the listed operations, whatever else
  // the object has.
  const operation = CONTROL_OPERATIONS.find((known) => known === name)
  if (!operation) return { status: 404, body: `No operation ${name}` }
  try {
    // The request body is a JSON array of arguments: [1, 2] calls the operation with 1 and 2.
    const result = await Reflect.apply(control[operation], control, (await json(request)) as unknown[])
    // Turned into a string here, so it leaves as plain text. An operation without a result answers
    // "null", as undefined has no JSON.
    return { status: 200, body: JSON.stringify(result ?? null) }
  } catch (failure) {
    return { status: 400, body: String(failure) }
  }
}

function sendFileAt(path: string, response: ServerResponse, { files }: Store): void {
  if (path === '/') return void response.writeHead(302, { location: '/slip.html' }).end()
  const stored = path.startsWith(STATIC) ? path.slice(STATIC.length) : undefined
  // Uploads are searched before the site's own files, so an upload wins where both have the name.
  const uploaded = stored && fileBelow(files, stored)
  const file =
    uploaded ||
    (stored
      ? fileBelow(SITE_FILES, stored)
      : (modelFile(path.slice(1)) ??
        demoFile(path.slice(1)) ??
        controllerFile(path.slice(1)) ??
        appFile(path) ??
        viewerFile(path)))
  // Uploads and the build's assets get a new name with every new content.
  if (file) sendFile(response, file, file === uploaded || path.startsWith('/assets/'))
  else send(response, { status: 404, body: `没有此文件：${path}` })
}

function send(response: ServerResponse, { status, body }: Reply): void {
  const isText = typeof body === 'string'
  const text = isText ? body : JSON.stringify(body)
  // The packer gets the response before writeHead, while headers can still be added.
  const way = text.length > WORTH_PACKING ? packer(response) : undefined
  response.writeHead(status, {
    'content-type': isText ? 'text/plain; charset=utf-8' : 'application/json',
    'cache-control': 'no-store',
  })
  way?.pipe(response)
  const sink = way ?? response
  // Ending the packer flushes it, and the pipe then ends the response.
  sink.end(text)
}
