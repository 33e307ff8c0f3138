import { z } from "zod";

export const Tab = z.object({
  tab: z.int(),
  title: z.string().default(""),
  url: z.string().default(""),
  /** The person's own tab, which they share with the chat. */
  shared: z.boolean().optional(),
});
export type Tab = z.infer<typeof Tab>;

export const PageElement = z.object({
  /** Good until the page changes. */
  ref: z.int(),
  role: z.string(),
  name: z.string().nullish(),
  value: z.string().nullish(),
  href: z.string().nullish(),
  disabled: z.boolean().nullish(),
  visible: z.boolean(),
});
export type PageElement = z.infer<typeof PageElement>;

export const Page = Tab.extend({
  elements: z.array(PageElement).nullish(),
  text: z.string().nullish(),
  /** More text follows. */
  truncated: z.boolean().nullish(),
  /** Of the page's whole text. */
  textLength: z.number().nullish(),
});
export type Page = z.infer<typeof Page>;

export const PageImage = Tab.extend({
  /** A JPEG image in Base64. */
  data: z.string(),
  width: z.number(),
  height: z.number(),
});

export const BrowserStatus = z.object({
  connected: z.boolean(),
  extensionVersion: z.string().nullish(),
  problem: z.string().nullish(),
});
export type BrowserStatus = z.infer<typeof BrowserStatus>;
