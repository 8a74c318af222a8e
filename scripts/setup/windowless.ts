// The application without any window, for measurements that need none.
let folder = ''

export const app = {
  isPackaged: false,
  getVersion: () => '1.0.0',
  getAppPath: () => folder,
  getPath: () => folder,
  setPath: (_name: string, dir: string) => void (folder = dir),
}
export const BrowserWindow = { getAllWindows: () => [] }
