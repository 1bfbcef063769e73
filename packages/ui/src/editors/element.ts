/**
 * Makes a detached element, with no class attribute when the name is empty.
 */
export function element(tag: string, className = ''): HTMLElement {
  return Object.assign(document.createElement(tag), className ? { className } : {})
}
