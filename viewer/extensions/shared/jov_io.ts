import '../../shared/olderBrowsers'
import { io } from 'socket.io-client'

/** The socket client as a script of its own, for pages that need one. It makes the global `jov_io`. */
Object.assign(globalThis, { jov_io: io })
