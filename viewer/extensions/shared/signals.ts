/** What two links tell each other in private messages. */
export type Signal =
  | 'bye'
  | { type: 'offer' | 'answer'; sdp: string }
  | { type: 'candidate'; label: number; id?: string | null; candidate: string }

/** Characters. Cameras and microphones of all kinds take some ten thousand. */
const LONGEST_DESCRIPTION = 100_000
const LONGEST_CANDIDATE = 1_000

/** The signal in a private message, or nothing when it is none. */
export function readSignal(content: unknown): Signal | undefined {
  if (content === 'bye') return content
  const { type, sdp, label, candidate } = (content ?? {}) as Record<string, unknown>
  if (type === 'offer' || type === 'answer') {
    return isText(sdp, LONGEST_DESCRIPTION) ? { type, sdp } : undefined
  }
  if (type !== 'candidate' || !Number.isInteger(label)) return undefined
  return isText(candidate, LONGEST_CANDIDATE) ? { type, label: label as number, candidate } : undefined
}

/** What an offer is for. Browsers number its sections; others name them after what they carry. */
export function callKind(sdp: unknown): 'media' | 'data' | undefined {
  if (typeof sdp !== 'string') return undefined
  if (/^(?:m=|a=mid:)(?:audio|video)/m.test(sdp)) return 'media'
  return /^(?:m=application|a=mid:data)/m.test(sdp) ? 'data' : undefined
}

/** Whether it says where its sender is found and how he proves who he is. Without that no connection can come of it. */
export function leadsSomewhere(sdp: string): boolean {
  return ['ice-ufrag', 'ice-pwd', 'fingerprint'].every((name) => sdp.includes(`\na=${name}:`))
}

export function signalOf({ sdpMLineIndex, sdpMid, candidate }: RTCIceCandidate): Signal {
  return { type: 'candidate', label: sdpMLineIndex ?? 0, id: sdpMid, candidate }
}

function isText(value: unknown, longest: number): value is string {
  return typeof value === 'string' && value.length <= longest
}
