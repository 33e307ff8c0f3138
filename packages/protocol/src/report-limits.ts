export const REPORT_LIMITS = {
  /** Letters and digits, as `descriptionMin`. */
  titleMin: 6,
  titleMax: 140,
  descriptionMin: 20,
  descriptionMax: 20_000,
  contactMax: 200,
  screenshots: 4,
  /** After the app shrank and compressed the picture. */
  screenshotBytes: 2_500_000,
  screenshotSide: 2560,
  /** The envelope with its diagnostics. */
  reportBytes: 1_000_000,
  chatBytes: 3_000_000,
  bodyBytes: 14_000_000,
  logLines: 200,
} as const;
