/** What the operating system knows an installed Kelo by. It must never change after a release. */
export const APP_ID = 'com.example.kelo'
