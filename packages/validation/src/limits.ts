// Lengths are UTF-16 units. A field in the UI takes its bound from here, like its schema.

export const ID_MAX = 64

/** The most speakers that may own segments in one meeting, and the highest count to ask for. */
export const MAX_PARTICIPANTS = 8
