import type { Page } from "playwright-core";

/** Resolves once nothing on the page has changed for a moment; one that never rests is taken as it is. */
export async function settled(page: Page): Promise<void> {
  await page.waitForLoadState("networkidle");
  // What is fetched over the WebSocket, no load state tells.
  await page.evaluate(`new Promise((resolve) => {
    const rest = () => { clearTimeout(quiet); quiet = setTimeout(resolve, 600); };
    let quiet = setTimeout(resolve, 600);
    setTimeout(resolve, 8000);
    new MutationObserver(rest).observe(document.body, {
      subtree: true, childList: true, characterData: true, attributes: true,
    });
  })`);
}
