// Matrices are flat arrays, row after row, as the model takes and returns them.

export function logistic(logit: number): number {
  return 1 / (1 + Math.exp(-logit))
}

/** A view of the rows from `start` up to `end` of a matrix that is `width` values wide. */
export function rows(matrix: Float32Array, width: number, start: number, end: number) {
  return matrix.subarray(start * width, end * width)
}

export function concatRows(upper: Float32Array, lower: Float32Array): Float32Array {
  const joined = new Float32Array(upper.length + lower.length)
  joined.set(upper)
  joined.set(lower, upper.length)
  return joined
}

/** The indexes of the `k` largest values, largest first; among equals the earlier one wins. */
export function topK(values: ArrayLike<number>, k: number): number[] {
  return Array.from(values, (value, index) => ({ value, index }))
    .sort((a, b) => (a.value === b.value ? a.index - b.index : b.value - a.value))
    .slice(0, k)
    .map(({ index }) => index)
}
