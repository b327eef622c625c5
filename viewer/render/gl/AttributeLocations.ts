/** Attributes that the header declares for every shader. */
const STANDARD = ['position', 'normal', 'uv', 'color', 'uvw']

/**
 * Each attribute has the same place in all programs, so that one vertex array serves them all. What a geometry
 * lacks reads as 0, but its colour as white: materials are shared by meshes with and without colours.
 */
export class AttributeLocations {
  private readonly names = [...STANDARD]

  constructor(gl: WebGL2RenderingContext) {
    gl.vertexAttrib4f(this.of('color'), 1, 1, 1, 1)
  }

  of(name: string): number {
    const known = this.names.indexOf(name)
    return known >= 0 ? known : this.names.push(name) - 1
  }

  /** Those that the text of a vertex shader declares. */
  inText(text: string): Map<string, number> {
    const names = [...text.matchAll(/\battribute\s+\w+\s+(\w+)/g)].map(([, name]) => name)
    return new Map(names.map((name) => [name, this.of(name)]))
  }
}
