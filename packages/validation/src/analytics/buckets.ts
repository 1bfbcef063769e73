// No exact count or duration leaves the device, only one of these labels. Every comparison below
// is one that NaN fails, so that it lands in the lowest bucket.

export const DURATION_BUCKETS = [
  'lt_5m',
  '5_15m',
  '15_30m',
  '30_60m',
  '60_120m',
  'gt_120m',
] as const
export const NOTES_COUNT_BUCKETS = ['1_5', '6_20', 'gt_20'] as const
export const RESULTS_BUCKETS = ['0', ...NOTES_COUNT_BUCKETS] as const

export function durationBucket(seconds: number): (typeof DURATION_BUCKETS)[number] {
  const minutes = seconds / 60
  if (minutes >= 120) return 'gt_120m'
  if (minutes >= 60) return '60_120m'
  if (minutes >= 30) return '30_60m'
  if (minutes >= 15) return '15_30m'
  return minutes >= 5 ? '5_15m' : 'lt_5m'
}

export function notesCountBucket(count: number): (typeof NOTES_COUNT_BUCKETS)[number] {
  if (count > 20) return 'gt_20'
  return count > 5 ? '6_20' : '1_5'
}

export function resultsBucket(count: number): (typeof RESULTS_BUCKETS)[number] {
  return count >= 1 ? notesCountBucket(count) : '0'
}
