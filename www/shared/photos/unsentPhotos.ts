import { isOver } from '../wayBack/keepDraft'

/**
 * Photos that the resource server lacks. One that was just taken exists nowhere else, so the phone keeps it until it has
 * arrived, for a day at most. Where a browser stores nothing or has no room, forms work as before.
 */
export interface UnsentPhoto {
  photo: File
  /** One from the camera goes by itself. */
  isAlone: boolean
}

interface Kept extends UnsentPhoto {
  id: number
  /** Of the form that it was taken for. */
  drafts: string
  /** Milliseconds since 1970. */
  time: number
}

const NAME = 'unsentPhotos'

/** One from a camera can have 10 MB. The oldest give way. */
const MOST = 12

/** Milliseconds for the phone's storage to answer. No form waits longer for it. */
const PATIENCE = 10_000

/** Answers nothing when the browser refuses. */
function ask<Answer>(question: (photos: IDBObjectStore) => IDBRequest<Answer>): Promise<Answer | undefined> {
  return new Promise<Answer>((resolve, reject) => {
    setTimeout(reject, PATIENCE)
    const opening = indexedDB.open(NAME)
    opening.onupgradeneeded = () =>
      opening.result.createObjectStore(NAME, { keyPath: 'id', autoIncrement: true })
    opening.onerror = reject
    opening.onsuccess = () => {
      const work = opening.result.transaction(NAME, 'readwrite')
      const asked = question(work.objectStore(NAME))
      work.oncomplete = () => resolve(asked.result)
      work.onabort = reject
      // Once the work is done.
      opening.result.close()
    }
  }).catch(() => undefined)
}

/** Answers the number by which the phone knows the photo. */
export async function keepPhoto(
  drafts: string,
  { photo, isAlone }: UnsentPhoto,
): Promise<number | undefined> {
  const id = await ask((photos) => photos.add({ drafts, time: Date.now(), photo, isAlone }))
  if (id !== undefined) await ask((photos) => photos.delete(IDBKeyRange.upperBound(Number(id) - MOST)))
  return id as number | undefined
}

export async function dropPhoto(id: number | undefined): Promise<void> {
  if (id !== undefined) await ask((photos) => photos.delete(id))
}

export function forgetPhotos(): void {
  try {
    indexedDB.deleteDatabase(NAME)
  } catch {
    // There are none: the browser refuses to store any.
  }
}

/** All that are not older than a day: the others go. */
export async function recentPhotos(): Promise<Kept[]> {
  const all: Kept[] = (await ask((photos) => photos.getAll())) ?? []
  for (const photo of all) if (isOver(photo)) dropPhoto(photo.id)
  return all.filter((photo) => !isOver(photo))
}
