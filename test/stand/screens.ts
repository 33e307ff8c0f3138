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

/** Add yours: the name is what `npm run pictures` takes. */
export const screens: Readonly<Record<string, Screen>> = {
  home: {},
  "sign-in": { signedOut: true },
};
