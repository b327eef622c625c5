import type { Plugin } from 'vite'

/**
 * Test pages ask for each module of the viewer once, and not again for every file of a worker: that takes more time than
 * many tests do. While files are watched they may change, so the pages go on asking.
 */
export function keptModules(): Plugin {
  return {
    name: 'kept-modules',
    configureServer({ config, middlewares }) {
      if (config.server.watch !== null) return
      middlewares.use(({ headers }, response, next) => {
        const { writeHead } = response
        if (headers['sec-fetch-dest'] === 'script') {
          Object.assign(response, {
            writeHead: (status: number, more?: object) =>
              writeHead.call(response, status, { ...more, 'Cache-Control': 'max-age=3600' }),
          })
        }
        next()
      })
    },
  }
}
