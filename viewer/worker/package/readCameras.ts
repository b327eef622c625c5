/*
 * Reads the saved cameras by joining two pack files: each entry of the list gives a transform and
 * the number of a definition, which holds the camera itself. The definition is read afresh for
 * each entry, so cameras that share one can be moved in place independently.
 */
import { JovMatrix4 } from '../../shared/JovMatrix4'
import type { CameraDefinition } from '../../shared/modelPackage'
import type { Vector3Record } from '../../shared/vectors'
import type { PackFileReader } from './PackFileReader'
import { readInstance } from './readInstance'

/**
 * The saved cameras of a model, at their places in it and moved with it. None when one of the two files is missing.
 */
export function readCameras(
  list: PackFileReader | undefined,
  definitions: PackFileReader | undefined,
  globalOffset: Vector3Record,
  placement?: { elements: ArrayLike<number> },
): CameraDefinition[] {
  if (!list || !definitions) return []
  const moved = placement ? new JovMatrix4(true).fromArray(placement.elements) : new JovMatrix4()
  return Array.from({ length: list.getEntryCounts() }, (_, entry) => {
    const instance = readInstance(list, entry, globalOffset)
    const camera = instance && readCameraDefinition(definitions, instance.definition)
    if (!camera) throw new Error(`Camera ${entry} can't be read`)
    // The order matters: the first matrix puts the camera into the model, already less the global
    // offset, and the placement then moves the model as a whole.
    for (const matrix of [instance.transform, moved]) {
      matrix.transformPoint(camera.position)
      matrix.transformPoint(camera.target)
      // Up is a direction, so it is turned but not shifted.
      matrix.transformDirection(camera.up)
    }
    return camera
  })
}

function readCameraDefinition(pack: PackFileReader, entry: number): CameraDefinition | undefined {
  const type = pack.seekToEntry(entry)
  if (!type || type.version > 2) return undefined
  const { stream } = pack
  // The properties are evaluated as written, which is the order of the bytes; reordering them
  // would misread the entry.
  const camera = {
    isPerspective: stream.getUint8() === 0,
    position: pack.readVector3f(),
    target: pack.readVector3f(),
    up: pack.readVector3f(),
    aspect: stream.getFloat32(),
    fov: (stream.getFloat32() * 180) / Math.PI,
  }
  if (type.version === 1) stream.getBytes(8) // the clip planes
  return { ...camera, orthoScale: stream.getFloat32() }
}
