/*
 * Maps error codes to what the user sees: a picture, a key for the translated text and an English
 * text to fall back on. The texts are put together once, when the module loads, from shared
 * sentences and two small helpers that add the markup. Where a text links to a help page, it
 * carries one of the two exported tokens as the link's address, so the token has to be replaced
 * before the link leads anywhere.
 */
import { ErrorCodes } from '../shared/errorCodes'

/** In place of the address of the help page about WebGL. */
export const WEBGL_HELP = 'WEBGL_HELP'
/** In place of the address of the page about file formats. */
export const FORMATS_HELP = 'FORMATS_HELP'

/**
 * `text` holds tags and not plain words, so whatever shows it has to interpret them.
 */
export interface ErrorText {
  /** Style class of the picture beside the text. */
  img: string
  /** Key in the language tables. */
  key: string
  /** Shown when no table has the key; marked up like the tables' texts. */
  text: string
}

/**
 * Pictures that several entries share; an entry can also write its own class name in place.
 */
const RELOAD = 'img-reload'
const UNSUPPORTED = 'img-unsupported'
const NOT_FOUND = 'img-item-not-found'

/**
 * The spaces at the edges are part of the text and reach the output, except where an entry calls
 * `trim()`. A change to one of these sentences shows in every entry that uses it.
 */
const SORRY = ' Sorry '
const DIFFICULTIES = "We seem to have some technical difficulties and couldn't complete your request."
const CHECK_CONNECTION =
  ' Please verify your Internet connection, and refresh the browser to see if that fixes the problem.'
const TRY_AGAIN = ' Try loading the item again.'
const UPLOAD_AGAIN = ' Please upload the file again to see if that fixes the issue.'

/**
 * Each hint gets an element of its own, and without hints the join gives an empty string, so only
 * title and message remain. The arguments go in unescaped, which lets a hint contain the result of
 * `link`; a literal angle bracket or ampersand must therefore be written as an entity.
 */
const marked = (title: string, message: string, ...hints: string[]) =>
  `<title>${title}</title><message>${message}</message>${hints.map((hint) => `<hint>${hint}</hint>`).join('')}`
/**
 * Opens in a new tab, so the page with the viewer stays as it is. The address stands between
 * double quotes and must not contain one.
 */
const link = (text: string, address: string) => `<a href="${address}" target="_blank">${text}</a>`

/**
 * Built while the module loads, so the constants and helpers it uses have to stand above it. The
 * key type is `unknown`, which lets callers look up any value, but a Map doesn't convert: the text
 * '5' won't find the number 5. A code with no entry gives undefined, and of two entries with the
 * same code the later one wins.
 */
export const ERROR_TEXTS = new Map<unknown, ErrorText>([
  [
    ErrorCodes.UNKNOWN_FAILURE,
    {
      img: RELOAD,
      key: 'Viewer-UnknownFailure',
      text: marked(SORRY, DIFFICULTIES, 'Try loading the item again. ', CHECK_CONNECTION.trim()),
    },
  ],
  [
    ErrorCodes.BAD_DATA,
    {
      img: UNSUPPORTED,
      key: 'Viewer-BadData',
      text: marked(
        SORRY,
        'The item you are trying to view was not processed completely. ',
        TRY_AGAIN.trim(),
        UPLOAD_AGAIN.trim(),
      ),
    },
  ],
  [
    ErrorCodes.NETWORK_FAILURE,
    {
      img: RELOAD,
      key: 'Viewer-NetworkError',
      text: marked(SORRY, DIFFICULTIES, TRY_AGAIN, CHECK_CONNECTION),
    },
  ],
  [
    ErrorCodes.NETWORK_ACCESS_DENIED,
    {
      img: 'img-unloack',
      key: 'Viewer-AccessDenied',
      text: marked(
        ' No access ',
        'Sorry. You don’t have the required privileges to access this item.',
        ' Please contact the author',
      ),
    },
  ],
  [
    ErrorCodes.NETWORK_FILE_NOT_FOUND,
    {
      img: NOT_FOUND,
      key: 'Viewer-FileNotFound',
      text: marked(
        SORRY,
        'We can’t display the item you are looking for. It may not have been processed yet. It may have been moved, deleted, or you may be using a corrupt file or unsupported file format.',
        TRY_AGAIN,
        UPLOAD_AGAIN,
        ` ${link('See a list of supported formats.', FORMATS_HELP)}`,
      ),
    },
  ],
  [
    ErrorCodes.NETWORK_SERVER_ERROR,
    {
      img: RELOAD,
      key: 'Viewer-ServerError',
      text: marked(SORRY, DIFFICULTIES, TRY_AGAIN, CHECK_CONNECTION),
    },
  ],
  [
    ErrorCodes.NETWORK_UNHANDLED_RESPONSE_CODE,
    {
      img: RELOAD,
      key: 'Viewer-UnhandledResponseCode',
      text: marked(' Network problem ', `Sorry. ${DIFFICULTIES}`, TRY_AGAIN, CHECK_CONNECTION),
    },
  ],
  [
    ErrorCodes.BROWSER_WEBGL_NOT_SUPPORTED,
    {
      img: UNSUPPORTED,
      key: 'Viewer-WebGlNotSupported',
      text: marked(
        'Sorry',
        "We can't show this item because this browser doesn't support WebGL.",
        'Try Google Chrome, Mozilla Firefox, or another browser that supports WebGL 3D graphics.',
        `For more information, see the ${link('Pavo browser reqirements.', WEBGL_HELP)}`,
      ),
    },
  ],
  [
    ErrorCodes.BAD_DATA_NO_VIEWABLE_CONTENT,
    {
      img: NOT_FOUND,
      key: 'Viewer-NoViewable',
      text: marked(
        ' No viewable content ',
        'There’s nothing to display for this item. It may not have been processed or it may not have content we can display.',
        ' Please contact the author.',
        UPLOAD_AGAIN,
      ),
    },
  ],
  [
    ErrorCodes.BROWSER_WEBGL_DISABLED,
    {
      img: UNSUPPORTED,
      key: 'Viewer-WebGlDisabled',
      text: marked(
        'Sorry',
        "We can't show this item because WebGL is disabled on this device.",
        ` For more information see the ${link('Pavo Help.', WEBGL_HELP)}`,
      ),
    },
  ],
  [
    ErrorCodes.RTC_ERROR,
    {
      img: UNSUPPORTED,
      key: 'Viewer-RTCError',
      text: marked(SORRY, 'We couldn’t connect to the Collaboration server.', CHECK_CONNECTION),
    },
  ],
])
