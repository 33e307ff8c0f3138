import type { Page } from "playwright-core";

/** A place in the app to take a picture of. */
export interface Screen {
  /** The page's address after the `#`. */
  readonly route?: string;
  /** What a person does there first. */
  readonly steps?: (page: Page) => Promise<void>;
  /** Before anybody signs in. */
  readonly signedOut?: boolean;
}

/** As a person does: in a narrow window the sidebar has to be opened first. */
export async function openSession(page: Page, title: string): Promise<void> {
  const toggle = page.getByRole("button", { name: "Open sidebar" });
  if (await toggle.isVisible()) await toggle.click();
  await page.getByRole("link", { name: title }).click();
}

/** Add yours: the name is what `npm run pictures` takes. */
export const screens: Readonly<Record<string, Screen>> = {
  home: {},
  "code-home": { route: "/code" },
  chat: { steps: (page) => openSession(page, "Sourdough that rises overnight") },
  "chat-error": { steps: (page) => openSession(page, "Two days in Lisbon") },
  media: { steps: (page) => openSession(page, "Posters for the harbour festival") },
  code: { route: "/code", steps: (page) => openSession(page, "Heights lose their decimals") },
  "code-question": { route: "/code", steps: (page) => openSession(page, "Which harbours to add") },
  task: { steps: (page) => openSession(page, "A week of breads") },
  drawer: {
    steps: async (page) => {
      const toggle = page.getByRole("button", { name: "Open sidebar" });
      if (await toggle.isVisible()) await toggle.click();
      await page.getByRole("button", { name: "More", exact: true }).click();
    },
  },
  palette: { steps: (page) => page.keyboard.press("Control+k") },
  "sign-in": { signedOut: true },
};
