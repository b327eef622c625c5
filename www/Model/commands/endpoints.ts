/*
 * Flattens a table of server actions into one map from operation to address and HTTP method. The
 * outer keys of the table become the path and the inner values the `action` parameter. `entries`
 * is computed once, when the module loads, and `router` adds two upload addresses of the resource
 * server to it. The groups vanish in the result, so a key must be unique across all of them: of
 * two equal keys the later would silently replace the earlier.
 */
import { addUrl, serverUlr } from '../../shared/settings'

export interface Endpoint {
  /**
   * Often ends in a query already, so whoever adds parameters has to look whether "?" or "&" must
   * come first.
   */
  url: string
  method: 'get' | 'post'
}

/** Actions of the API server by path. Each is asked for under its key. */
const ACTIONS = {
  user: {
    login: 'login',
    register: 'register',
    resetpassword: 'resetPassword',
    changepassword: 'changePassword',
    getDisclaimer: 'getDisclaimer',
    setting: 'setting',
    getAboutUs: 'getAboutUs',
    version: 'checkUpdate',
    thirdLogin: 'thirdLogin',
    getExamPlanIntr: 'getExamPlanIntr',
    getContact: 'getContact',
    getToken: 'getToken',
  },
  model: {
    getmodellist: 'getModelList',
    getmodelcommuList: 'getCommunication',
  },
  common: {
    getBatchResString: 'getBatchResString&labelcode=LBL_ALL,LBL_LEV_TUTOR,LBL_REC_TUTOR',
    getCodeBySNm: 'getCodeBySNm&snm=Subject',
  },
  discovery: {
    getTutorsViewList: '',
    getTutorsVideoList: '',
    getPlanList: 'getPlanList',
    getPlanCont: 'getPlanCont',
    getExamListBySubject: 'getExamListBySubject',
    getExamList: 'getExamList',
    getExamAnsList: 'getExamAnsList',
  },
  chat: {
    getTutorsConcern: 'addContact',
    findUser: 'getSpecUserInfo',
    addContact: 'addContact',
    getGroupUser: 'getSpecGroupChatMemberList',
    dissolutionGroup: 'dissolutionGroup',
    createGroup: 'createGroupChat',
    changeGroupName: 'changeChatName',
    exitGroup: 'exitGroup',
    joinGroup: 'joinGroup',
    deleteUser: 'deleteUserFromGroup',
    addBlackBoardPhoto: 'addBlackBoardPhoto',
    getBlackBoardPhoto: 'getBlackBoardPhoto',
    getContactLisByHrCd: 'getContactLisByHrCd',
    getSingleChatContactList: 'getSingleChatContactList',
    getGroupMemberList: 'getJoinGroupChatMemberList',
    getSingleChatList: 'getSingleChatList',
    deleteContact: 'deleteContact',
    getGroupChatList: 'getGroupChatList',
    getSpecSingleChatRoomID: 'getSpecSingleChatRoomID',
    saveChatCont: 'saveChatCont',
    getChatContList: 'getChatContList',
    getChatSessionList: 'getChatSessionList',
    readChatCont: 'readChatCont',
  },
  publish: {
    publish: 'publishTask',
    draft: 'saveToDraft',
  },
  task: {
    taskList: 'getAllNewTask',
    getMyTask: 'getMyTask',
    deleteMyTask: 'deleteMyTask',
    deleteMyOrder: 'deleteMyOrder',
    getMyOrder: 'getMyOrder',
    getMyDraft: 'getMyDraft',
    getTaskInfo: 'getMyTaskById',
    markAsRobbed: 'markAsRobbed',
    deleteDraft: 'deleteMyDraft',
    getTaskCount: 'getTaskCount',
    markAsUnresolved: 'markAsUnresolved',
    markAsResolved: 'markAsResolved',
  },
  favorite: {
    addTaskToFavorite: 'addTaskToFavorite',
    getFavoriteTask: 'getFavoriteTask',
    removeFavoriteTask: 'removeTaskFromFavorite',
    removeFavoriteVideo: 'removeVideoFromFavorite',
    getFavoriteVideo: 'getFavoriteVideo',
    addVideoToFavorite: 'addVideoToFavorite',
    removeVideoFromFavorite: 'removeVideoFromFavorite',
    addPlanToFavorite: 'addPlanToFavorite',
    getFavoritePlan: 'getFavoritePlan',
    removePlanFromFavorite: 'removePlanFromFavorite',
    getvideofavorite: 'getFavoriteVideoStatus',
  },
} as const

type Actions = typeof ACTIONS
/**
 * The mapped type holds the union of keys for each path, and indexing it with all paths joins
 * these into one: "login", "getmodellist" and so on. `Object.fromEntries` forgets the names of
 * keys, so the cast in `router` needs this type for a misspelt operation to fail at compile time.
 */
type Key = { [Path in keyof Actions]: keyof Actions[Path] }[keyof Actions]

const entries = Object.entries(ACTIONS).flatMap(([path, actions]) =>
  Object.entries(actions).map(([key, action]): [string, Endpoint] => {
    // `login` under `user` ends in "/user?action=login", while an empty action, as for
    // `getTutorsViewList`, leaves just "/discovery". The text goes in unencoded, which lets an
    // action bring further parameters along, as `getBatchResString` does with its `labelcode`.
    const query = action ? `?action=${action}` : ''
    // Goes by the key, not by the action: renaming `saveChatCont` in the table would turn its
    // request into a GET.
    return [key, { url: `${serverUlr}/${path}${query}`, method: key === 'saveChatCont' ? 'post' : 'get' }]
  }),
)

/** Where each operation of the API server and of the resource server is asked for. */
export const router = {
  ...(Object.fromEntries(entries) as Record<Key, Endpoint>),
  uploadFile: { url: `${addUrl}/res/uploadFile`, method: 'post' },
  uploadFileList: { url: `${addUrl}/res/uploadFileList`, method: 'post' },
} satisfies Record<string, Endpoint>
