import { z } from 'zod'

// Building an object schema makes zod try out `new Function`, which the page's content-security
// policy reports as a violation. So this has to run before the first schema is built.
z.config({ jitless: true })
