/** What models are told about artifacts, whichever way they make them. */

export const RUNTIME =
  "- Artifacts run in a sandbox without network access: no external URLs or CDN scripts, no `localStorage`, `sessionStorage` or IndexedDB, and no form submission (use click and change handlers). A `react` artifact is one default-exported component without required props, styled with Tailwind utility classes, which imports only React, lucide-react and recharts.";

/**
 * The descriptions of both artifact tools add this line only when the ArtifactState tool is at
 * hand, because it tells the model to call that tool.
 */
export const STATE =
  "- A page in which the person picks or enters things (options, a ranking, a form) reports that by itself: on every change it calls `window.parent.postMessage({ type: 'velmora-state', state: <small JSON value> }, '*')`. You are told the latest state with the person's next message, and can read it at any time with ArtifactState, so add no Save or Submit button for that.";

/**
 * Added only where GenerateImage is at hand, since the ids come from it. The file artifact tool
 * appends one more sentence to this text in its full description, so it has to end as a finished
 * sentence.
 */
export const IMAGES =
  '- To show an image made with GenerateImage, write its id in full as the source, like `<img src="velmora-image:img_ab12cd34">` (also in CSS `url()` and Markdown): the app puts the picture in. Only images of this conversation work; never build the id in code.';

/** The most characters of one version. */
export const MAX_CONTENT = 500_000;
