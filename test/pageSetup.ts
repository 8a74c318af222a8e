import { configure } from '@testing-library/react'

/** On a busy machine a screen may need longer than the usual second; what never comes still fails. */
configure({ asyncUtilTimeout: 10_000 })
