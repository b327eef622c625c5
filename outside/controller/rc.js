// @ts-check

/**
 * Steers a viewer from another device. The page that made our address waits in the channel `sessionId` of the message
 * server. It moves by the latest speeds that it was told, in every frame, until it is told others.
 */

/** What a full stick sends. In a building 50 m across that is 3 m a second, and a quarter turn in less than two. */
const WALK = 0.05
const LOOK = 0.3

const REST = { x1: 0, y1: 0, x2: 0, y2: 0, explode: 0 }
const speeds = { ...REST }
let told = JSON.stringify(REST)

const channel = new URLSearchParams(location.search).get('sessionId')

// --- Connection -------------------------------------------------------------------------------------------------

const socket = Reflect.get(globalThis, 'jov_io')('/')
/** Ids of all others in the channel. */
const others = new Set()

socket.on('connect', () => socket.emit('join', { roomId: channel, name: 'Controller' }))
socket.on('disconnect', () => showStatus('Connecting …'))
socket.on('message', (/** @type {any} */ { type, user, users }) => {
  switch (type) {
    case 'join_error':
      showStatus('Open the whole address, or scan the code.')
      return
    case 'joinok':
      others.clear()
      for (const { id } of users) others.add(id)
      break
    case 'joined':
      others.add(user.id)
      break
    case 'left':
      others.delete(user)
      break
    default:
      return
  }
  showStatus(others.size > 0 ? 'Connected' : 'The viewer has gone. Pair again there.')
  // Whoever has just met knows nothing of a thumb that is on a stick already.
  if (type !== 'left') told = JSON.stringify(REST)
  tellSpeeds()
})

function showStatus(/** @type {string} */ text) {
  const line = document.querySelector('#status')
  if (line) line.textContent = text
}

function send(/** @type {object} */ state) {
  if (socket.connected) socket.emit('message', { type: 'joystick', roomId: channel, msg: state })
}

function tellSpeeds() {
  const now = JSON.stringify(speeds)
  if (now === told) return
  told = now
  send(speeds)
}

// --- Fingers ----------------------------------------------------------------------------------------------------

/** What lets go of each stick and button that is held. */
const releases = new Set()

/**
 * Follows a finger from where it goes down on the element to where it lifts. There is no click while another finger
 * is down.
 * @param {HTMLElement} element
 * @param {(event: PointerEvent) => void} follow
 * @param {() => void} release
 */
function whileHeld(element, follow, release) {
  /** @type {number | undefined} */
  let finger
  const letGo = () => {
    finger = undefined
    releases.delete(letGo)
    element.classList.remove('held')
    release()
    tellSpeeds()
  }
  const move = (/** @type {PointerEvent} */ event) => {
    if (event.pointerId !== finger) return
    follow(event)
    tellSpeeds()
  }
  element.addEventListener('pointerdown', (event) => {
    if (finger !== undefined) return
    finger = event.pointerId
    element.setPointerCapture(finger)
    element.classList.add('held')
    releases.add(letGo)
    move(event)
  })
  element.addEventListener('pointermove', move)
  element.addEventListener('lostpointercapture', ({ pointerId }) => {
    if (pointerId === finger) letGo()
  })
}

// A phone that is put away reports no finger that lifts.
for (const type of ['blur', 'pagehide', 'visibilitychange']) {
  addEventListener(type, () => {
    for (const letGo of releases) letGo()
  })
}

// --- Sticks and buttons -----------------------------------------------------------------------------------------

/**
 * @param {string} id
 * @param {(x: number, y: number) => void} push gets shares of a full stick, to the right and up
 */
function stick(id, push) {
  const base = /** @type {HTMLElement} */ (document.getElementById(id))
  const knob = /** @type {HTMLElement} */ (base.firstElementChild)
  const place = (x = 0, y = 0) => {
    push(x, -y)
    knob.style.transform = `translate(${x * 60}%, ${y * 60}%)`
  }
  const follow = (/** @type {PointerEvent} */ { clientX, clientY }) => {
    const { left, top, width } = base.getBoundingClientRect()
    // A thumb need not reach the rim.
    const reach = width / 3
    const x = (clientX - left - width / 2) / reach
    const y = (clientY - top - width / 2) / reach
    const length = Math.max(1, Math.hypot(x, y))
    place(x / length, y / length)
  }
  whileHeld(base, follow, place)
}

stick('walk', (x, y) => Object.assign(speeds, { x1: x * WALK, y1: y * WALK }))
stick('look', (x, y) => Object.assign(speeds, { x2: x * LOOK, y2: y * LOOK }))

for (const button of document.querySelectorAll('button')) {
  const { command, explode } = button.dataset
  const press = (/** @type {PointerEvent} */ { type }) => {
    if (explode) speeds.explode = Number(explode)
    else if (type === 'pointerdown') send({ ...speeds, command })
  }
  whileHeld(button, press, () => {
    if (explode) speeds.explode = 0
  })
}
