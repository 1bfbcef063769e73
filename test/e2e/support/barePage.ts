import type { Page } from '@playwright/test'

/** The bridge without the UI, so that the test is the only one who subscribes and reports. */
export async function withoutUi(page: Page): Promise<void> {
  await page.route('**/assets/*.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: '' }),
  )
}
