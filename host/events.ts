/** An event whose default can be prevented; every listener gets it first. */
export const cancellable = <T extends object>(details: T) => ({
  ...details,
  defaultPrevented: false,
  preventDefault() {
    this.defaultPrevented = true
  },
})
