// Where Quorva's web service is: for the pages' own calls to it, and for its pages that open in the browser.
// The program tells it in /_app/env.js, which index.html loads before everything else.
export const service: string = (globalThis as { quorvaService?: string }).quorvaService ?? "";
