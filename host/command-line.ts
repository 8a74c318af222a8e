// Switches for the browser, from the application and from the command line it was started with.

const own = new Map<string, string>()

function given(): [string, string][] {
  return process.argv
    .slice(2)
    .filter((arg) => /^--[\w-]+(=|$)/.test(arg))
    .map((arg) => {
      const [name = '', ...value] = arg.slice(2).split('=')
      return [name, value.join('=')]
    })
}

const all = (): Map<string, string> => new Map([...given(), ...own])

export const commandLine = {
  appendSwitch(name: string, value = ''): void {
    own.set(name, value)
  },
  hasSwitch: (name: string): boolean => all().has(name),
  getSwitchValue: (name: string): string => all().get(name) ?? '',
  removeSwitch(name: string): void {
    own.delete(name)
  },
}

/** The browser keeps its state below the data folder, not in its place. */
export const browserSwitches = (): string[] =>
  [...all()]
    .filter(([name]) => name !== 'user-data-dir')
    .map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`))
