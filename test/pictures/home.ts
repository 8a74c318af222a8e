import type { Picture } from '.'

export default [{ name: 'today', open: async () => {} }] satisfies Picture[]
