/*
 * Builds a geometry around the arrays of a mesh and describes where each attribute lies in a
 * vertex. Attribute records and lists of names go through two module-wide maps, so that geometries
 * of the same layout share them. Bounds become new library objects, made from the plain records of
 * the mesh.
 */
import { Box3, Sphere, Vector3 } from '../foundation/three'
import type { AttributeLayout, DrawableMesh } from '../shared/meshData'
import type { Vector3Record } from '../shared/vectors'
import { type GeometryAttribute, JovBufferGeometry } from './JovBufferGeometry'

/**
 * Entries are added and not removed, so the map grows with the number of different layouts, not of
 * meshes.
 */
const attributes = new Map<string, GeometryAttribute>()
const nameLists = new Map<string, readonly string[]>()

/** Makes a worker's mesh drawable. Its arrays are taken over, not copied. */
export function meshToGeometry(mesh: DrawableMesh, is2d = false): JovBufferGeometry {
  const geometry = new JovBufferGeometry()
  geometry.vb = mesh.vb
  geometry.vbstride = mesh.vbstride
  geometry.ib = mesh.indices
  geometry.byteSize = mesh.vb.byteLength + mesh.indices.byteLength
  geometry.isLines = Boolean(mesh.isLines)
  geometry.is2d = is2d
  geometry.pieces = mesh.pieces
  if (mesh.origin) geometry.origin = mesh.origin
  for (const [name, layout] of Object.entries(mesh.vblayout)) {
    geometry.attributes[name] = attributeOf(name, layout)
  }
  geometry.attributesKeys = sharedNames(Object.keys(geometry.attributes))
  const { boundingBox, boundingSphere } = mesh
  geometry.boundingBox = new Box3(vector(boundingBox.min), vector(boundingBox.max))
  geometry.boundingSphere = new Sphere(vector(boundingSphere.center), boundingSphere.radius)
  return geometry
}

/** The same record for the same place in a vertex, whichever mesh it is. */
function attributeOf(name: string, layout: AttributeLayout): GeometryAttribute {
  const { offset, itemSize, bytesPerItem = 4, normalize = false, isPattern = false, divisor } = layout
  // Whatever goes into the record must be in the key, or different layouts would share one. A
  // position of three floats at offset 0 gives "position|3|4|false|false||0".
  const key = [name, itemSize, bytesPerItem, normalize, isPattern, divisor, offset].join('|')
  const known = attributes.get(key)
  if (known) return known
  // Shared between geometries: a change to one record would show in all that use it.
  const attribute = { itemSize, bytesPerItem, normalize, isPattern, divisor, itemOffset: offset }
  attributes.set(key, attribute)
  return attribute
}

function sharedNames(names: string[]): readonly string[] {
  // Order counts: the same names in another order make a second list.
  const key = names.join('|')
  const known = nameLists.get(key) ?? names
  nameLists.set(key, known)
  return known
}

function vector({ x, y, z }: Vector3Record): Vector3 {
  return new Vector3(x, y, z)
}
