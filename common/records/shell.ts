/** One local user of the machine. */
export interface UserEntry {
  id: string
  name: string
  nickname?: string
  createdAt: number
}

export interface UserListReply {
  users: UserEntry[]
  currentUser: string
  maxUsers: number
}

export type CreateUserReply = { ok: true; user: UserEntry } | { ok: false; reason: 'limit' }

export interface UpdateCheckResult {
  currentVersion: string
  latestVersion: string | null
  hasUpdate: boolean
  downloadUrl: string | null
  releaseNotes: string | null
  releaseDate: string | null
  error?: string
}

export type UpdateDownloadResult = { ok: true; version: string } | { ok: false; error: string }

export interface UpdateProgress {
  percent: number
  transferred: number
  total: number
  bytesPerSecond: number
}

export interface InstallRecordEntry {
  version: string
  action: 'install' | 'update'
  ts: number
}

/** The answer behind every file or folder dialog. */
export type DialogReply =
  | { ok: true; path: string }
  | { ok: false; canceled: true; message?: undefined }
  | { ok: false; message: string; canceled?: undefined }

export type ImportReply =
  | {
      ok: true
      path: string
      /** The children who came to this computer with the backup. */
      added?: string[]
      /** Those who aren't at work and keep the homework that they have here. */
      untouched?: string[]
      /** The settings of this computer stay, though the backup has others. */
      ownSettings?: boolean
      /** Files of the backup that are damaged and stay out. */
      spoiled?: string[]
      /** How many homeworks of this computer the backup lacks, and the folder that has them now. */
      replaced?: { count: number; path: string }
    }
  /** `partly` when the application starts anew to bring in the rest. */
  | { ok: false; message: string; partly?: true }

export type BytesReply = { ok: true; data: Uint8Array<ArrayBuffer> } | { ok: false; message: string }
export type StoreUploadReply = { ok: true; name: string; size: number } | { ok: false; message: string }

export interface CamWinOptions {
  /** Keep the window above all others. */
  onTop?: boolean
  label?: string
}

/** A place of the page, in page pixels. */
export interface PageRect {
  x: number
  y: number
  w: number
  h: number
}

export interface WindowReply {
  ok: boolean
  reused?: true
  message?: string
}
