import { deployment } from '../../foundation/deployment'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import { stderr } from '../../foundation/stderr'
import type { MessageClient } from './MessageClient'
import { type ClientEvent, type PrivateMessage, senderOf, type WireMessage } from './messages'
import { callKind, leadsSomewhere, readSignal, type Signal, signalOf } from './signals'

export interface Call {
  from: string
  /** With camera and microphone. */
  media: boolean
}

/**
 * False: not for this link, another one may take it. A promise: the user is being asked, and a no sends "bye". `gone`
 * fires when the call ends before there is an answer.
 */
export type Accept = (call: Call, gone: AbortSignal) => boolean | Promise<boolean>

/** The event for each type of message on the data channel. */
const CHANNEL_EVENTS = new Map([
  ['camera', 'cameraChange'],
  ['joystick', 'joystick'],
  ['state', 'viewerState'],
])

const CHANNEL = 'sendDataChannel'
/** A stick's place from a moment ago is of no use. */
const LATEST_ONLY: RTCDataChannelInit = { ordered: false, maxRetransmits: 0 }

const dataOnly: Accept = ({ media }) => !media

/**
 * Calls that a link takes in so many milliseconds. Browsers have some hundred connections, and take closed ones apart in
 * their own time.
 */
const MOST_CALLS = 20
const CALLS_PERIOD = 10_000
/** A browser finds a dozen for each call. */
const MOST_HELD = 100

/**
 * A direct link to one other user of the message server, for data or for camera and microphone. It is in one call at a
 * time, from the question or `callUser` on, and whatever belongs to a call ends with it.
 */
export class P2PClient extends EventDispatcher {
  override survivesListeners = true
  private target: string | null = null
  private connection: RTCPeerConnection | null = null
  private localStream: MediaStream | null = null
  private channel: RTCDataChannel | null = null
  /** Candidates that came before the other side's description, without which none is taken. */
  private held: RTCIceCandidateInit[] = []
  /** Ends with the call. */
  private call = new AbortController()
  /** When others have called lately. */
  private calledAt: number[] = []
  private readonly listening = new AbortController()

  constructor(
    private readonly client: MessageClient,
    private readonly accept: Accept = dataOnly,
  ) {
    super()
    const { signal } = this.listening
    client.addEventListener('privateMessage', (event) => this.hear(event), { signal })
    client.addEventListener('userListChange', (event) => this.watchTarget(event), { signal })
    // Under a new id the other side doesn't know us any more.
    client.addEventListener('connectSucceeded', () => this.loseServer(), { signal })
    client.addEventListener('disconnected', () => this.loseServer(), { signal })
  }

  /** The end of the link. */
  dispose(): void {
    this.hangup()
    this.listening.abort()
  }

  getCurrentCallTarget(): string | null {
    return this.target
  }

  /** Of the last call. */
  dataChannel(): RTCDataChannel | null {
    return this.channel
  }

  // --- Calls ------------------------------------------------------------------------------------------------

  callUser(userId: string, dataOnly?: boolean): Promise<void> {
    if (this.target !== null) {
      stderr('Already in a call. Ignoring call request.')
      return Promise.resolve()
    }
    this.target = userId
    stderr(`Calling user ${userId}`)
    return this.during(async (signal) => {
      if (!dataOnly) await this.needUserMedia()
      const connection = this.connect(Boolean(dataOnly), true)
      stderr(`Sending ${dataOnly ? 'data channel' : 'audio/video'} offer to peer`)
      const offer = await connection.createOffer().catch((error) => {
        stderr('createOffer() error: ', error)
        throw error
      })
      await this.describe(connection, offer, signal)
    })
  }

  /** Answers an offer, if this link wants it. */
  receiveCall(message: PrivateMessage): Promise<void> {
    const offer = readSignal(message.msg)
    const sdp = typeof offer === 'object' && offer.type === 'offer' ? offer.sdp : ''
    const kind = callKind(sdp)
    const from = senderOf(message)
    const isPossible = kind && from && this.target === null && leadsSomewhere(sdp)
    if (!isPossible || !this.admitCall()) return Promise.resolve()
    this.target = from
    const media = kind === 'media'
    const answer = this.accept({ from, media }, this.call.signal)
    if (answer === false) {
      this.stop()
      return Promise.resolve()
    }
    message.isTaken = true
    return this.during(async (signal) => {
      if (!(await answer)) throw new Error('The call was declined.')
      signal.throwIfAborted()
      if (media) await this.needUserMedia()
      const connection = this.connect(!media)
      await this.learn(connection, { type: 'offer', sdp })
      stderr(`Sending ${media ? 'audio+video' : 'data-only'} answer to peer.`)
      await this.describe(connection, await connection.createAnswer(), signal)
    })
  }

  private admitCall(): boolean {
    const now = performance.now()
    this.calledAt = this.calledAt.filter((time) => time > now - CALLS_PERIOD)
    if (this.calledAt.length >= MOST_CALLS) return false
    this.calledAt.push(now)
    return true
  }

  hangup(): void {
    stderr('Hanging up.')
    if (this.target !== null) this.tell('bye')
    this.stop()
  }

  /** A call that fails on its way is over, and the other side hears of it. */
  private async during(work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.call
    try {
      await work(signal)
    } catch (error) {
      if (signal.aborted) return
      stderr('The call has failed: ', error)
      this.tell('bye')
      this.end()
    }
  }

  private stop(): void {
    const { call } = this
    this.call = new AbortController()
    this.connection?.close()
    this.connection = null
    stopTracks(this.localStream)
    this.localStream = null
    this.held = []
    this.target = null
    call.abort()
  }

  /** Also tells who shows the call. */
  private end(): void {
    this.stop()
    this.fireEvent('remoteHangup')
    stderr('Session terminated.')
  }

  // --- Camera and microphone --------------------------------------------------------------------------------

  /** They are on until the call ends. Answers false when there are none to have, or no call any more. */
  async initUserMedia(callback?: (stream: MediaStream) => void): Promise<boolean> {
    const { signal } = this.call
    const constraints = { video: true, audio: true }
    stderr('Getting user media with constraints', constraints)
    let stream: MediaStream
    try {
      stream = await navigator.mediaDevices.getUserMedia(constraints)
    } catch (error) {
      stderr('getUserMedia error: ', error)
      return false
    }
    if (signal.aborted) {
      stopTracks(stream)
      return false
    }
    stderr('Adding local stream.')
    stopTracks(this.localStream)
    this.localStream = stream
    callback?.(stream)
    this.fireEvent({ type: 'localStreamAdded', data: stream })
    return true
  }

  private async needUserMedia(): Promise<void> {
    if (!(await this.initUserMedia())) throw new Error('There is no camera or microphone.')
  }

  // --- The connection ---------------------------------------------------------------------------------------

  private connect(withChannel: boolean, isCaller = false): RTCPeerConnection {
    const urls = deployment.iceServers.split(/[\s,]+/).filter(Boolean)
    let connection: RTCPeerConnection
    try {
      connection = new RTCPeerConnection({ iceServers: urls.length > 0 ? [{ urls }] : [] })
    } catch (error) {
      stderr(`Failed to create PeerConnection, exception: ${(error as Error).message}`)
      // Others could open one such box after the other.
      if (isCaller) alert('Cannot create RTCPeerConnection object.')
      throw error
    }
    this.connection = connection
    const { signal } = this.call
    connection.addEventListener(
      'icecandidate',
      ({ candidate }) => {
        if (candidate) this.tell(signalOf(candidate))
        else stderr('End of candidates.')
      },
      { signal },
    )
    connection.addEventListener(
      'connectionstatechange',
      () => {
        if (connection.connectionState === 'failed') this.end()
      },
      { signal },
    )
    connection.addEventListener(
      'datachannel',
      ({ channel }) => {
        stderr('Data channel added.')
        this.listen(channel)
        this.fireEvent({ type: 'dataChannelAdded', data: channel })
      },
      { signal },
    )
    this.followStreams(connection, signal)
    if (withChannel) this.listen(connection.createDataChannel(CHANNEL, LATEST_ONLY))
    for (const track of this.localStream?.getTracks() ?? []) {
      connection.addTrack(track, this.localStream as MediaStream)
    }
    return connection
  }

  /** A stream comes once for each of its tracks. */
  private followStreams(connection: RTCPeerConnection, signal: AbortSignal): void {
    const known = new Set<MediaStream>()
    const follow = ({ streams: [stream] }: RTCTrackEvent) => {
      if (!stream || known.has(stream)) return
      known.add(stream)
      const forget = () => {
        if (stream.getTracks().length > 0 || !known.delete(stream)) return
        this.fireEvent({ type: 'remoteStreamRemoved', data: stream })
      }
      stream.addEventListener('removetrack', forget, { signal })
      this.fireEvent({ type: 'remoteStreamAdded', data: stream })
    }
    connection.addEventListener('track', follow, { signal })
  }

  private listen(channel: RTCDataChannel): void {
    this.channel = channel
    channel.onmessage = ({ data }) => {
      const message = parse(data)
      const type = CHANNEL_EVENTS.get(message?.type as string)
      if (type) this.fireEvent({ type, data: message })
    }
  }

  // --- Signals ----------------------------------------------------------------------------------------------

  private tell(signal: Signal): void {
    if (this.target !== null) this.client.sendPrivateMessage(this.target, signal)
  }

  private async describe(
    connection: RTCPeerConnection,
    description: RTCSessionDescriptionInit,
    signal: AbortSignal,
  ): Promise<void> {
    await connection.setLocalDescription(description)
    signal.throwIfAborted()
    const { type, sdp } = connection.localDescription as RTCSessionDescription
    this.tell({ type: type as 'offer' | 'answer', sdp })
  }

  private async learn(connection: RTCPeerConnection, description: RTCSessionDescriptionInit): Promise<void> {
    await connection.setRemoteDescription(description)
    for (const candidate of this.held.splice(0)) this.addCandidate(connection, candidate)
  }

  private addCandidate(connection: RTCPeerConnection, candidate: RTCIceCandidateInit): void {
    connection.addIceCandidate(candidate).catch((error) => stderr('A candidate was refused: ', error))
  }

  private hear({ data: message }: ClientEvent<PrivateMessage>): void {
    const signal = readSignal(message.msg)
    if (!signal) return
    stderr('Client received message:', JSON.stringify(signal))
    const isFromTarget = this.target !== null && senderOf(message) === this.target
    if (signal === 'bye') {
      if (isFromTarget) this.end()
      return
    }
    const { connection } = this
    switch (signal.type) {
      case 'offer':
        if (this.target !== null || message.isTaken) return
        stderr('Received offer. Accepting.')
        this.receiveCall(message)
        break
      case 'answer':
        if (!isFromTarget || connection?.signalingState !== 'have-local-offer') return
        this.during(() => this.learn(connection, { type: 'answer', sdp: signal.sdp }))
        break
      case 'candidate': {
        if (!isFromTarget) return
        const candidate = { sdpMLineIndex: signal.label, candidate: signal.candidate }
        if (connection?.remoteDescription) this.addCandidate(connection, candidate)
        else if (this.held.length < MOST_HELD) this.held.push(candidate)
      }
    }
  }

  private watchTarget({ data }: ClientEvent<WireMessage>): void {
    if (data.type === 'left' && data.user === this.target) this.loseServer()
  }

  /** Nobody could say "bye" any more, and a camera would stay on. A link for data does without the server. */
  private loseServer(): void {
    if (this.target !== null && (this.localStream || !this.connection)) this.end()
  }
}

function parse(text: unknown): { type?: unknown } | undefined {
  try {
    return JSON.parse(String(text)) ?? undefined
  } catch {
    return undefined
  }
}

function stopTracks(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}
