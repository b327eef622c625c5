/*
 * Two numbers per normal count as packed, any other size as a vector.
 */
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { Normals } from './programHeaders'

export function normalsOf({ attributes: { normal } }: JovBufferGeometry): Normals {
  if (!normal) return 'none'
  return normal.itemSize === 2 ? 'packed' : 'vector'
}
