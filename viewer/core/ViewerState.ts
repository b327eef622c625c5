export type ViewerStateRecord = Record<string, unknown>
