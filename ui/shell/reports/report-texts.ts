/*
 * Supplies the wording of the report dialog. The fixed texts are looked up by report kind, while
 * the two functions build their text from numbers: how much of a conversation goes along, and how
 * large something is.
 */
import type { ReportChat } from "@velmora/protocol/report-chat";
import type { ReportKind } from "@velmora/protocol/reports";

interface KindTexts {
  readonly dialogTitle: string;
  readonly titlePlaceholder: string;
  readonly descriptionLabel: string;
  readonly descriptionPlaceholder: string;
  readonly sent: string;
}

/**
 * Typed as a full record, so a new ReportKind fails to compile until it has its own texts here.
 */
export const REPORT_TEXTS: Readonly<Record<ReportKind, KindTexts>> = {
  issue: {
    dialogTitle: "Report an issue",
    titlePlaceholder: "In a few words: “Chat stops after attaching a PDF”",
    descriptionLabel: "What happened?",
    descriptionPlaceholder: "What did you do, what happened, and what did you expect instead?",
    sent: "Your report is in.",
  },
  feature: {
    dialogTitle: "Request a feature",
    titlePlaceholder: "In a few words: “Search inside attached PDFs”",
    descriptionLabel: "Describe it",
    descriptionPlaceholder: "What would it let you do, and how would you use it?",
    sent: "Your request is in.",
  },
};

/** How much of a conversation goes with a report. */
export function coverageSentence({ coverage }: Pick<ReportChat, "coverage">): string {
  // With total 300, included 12 and shortened 2 this gives “12 of its 300 messages: …, some
  // shortened to fit.” The closing full stop comes from the last branch, so the message part must
  // not end in one.
  const { total, included, shortened } = coverage;
  if (total === 0) return "It has no messages yet.";
  const messages =
    included >= total
      ? `All ${total} message${total === 1 ? "" : "s"}`
      : `${included} of its ${total} messages: how it started and the newest ones`;
  return `${messages}${shortened > 0 ? ", some shortened to fit." : "."}`;
}

/**
 * A megabyte is a million bytes here. Below that two decimals are kept, so 123,456 reads “0.12
 * MB”; from there on one is enough, and 2,480,000 reads “2.5 MB”.
 */
export const formatMegabytes = (bytes: number): string =>
  `${(bytes / 1_000_000).toFixed(bytes < 1_000_000 ? 2 : 1)} MB`;
