/*
 * Holds the report being written: whether its dialog is open, one draft per kind and the pictures,
 * which both kinds share. Every path that drops a picture also revokes its object URL, as the
 * browser would otherwise hold the image in memory. Actions keep the number of pictures within the
 * limit.
 */
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import type { ReportKind } from "@velmora/protocol/reports";
import { create } from "zustand";
import { personLeft } from "../../client/window-signals.ts";
import type { ReportPicture } from "./report-picture.ts";

export interface ReportDraft {
  readonly title: string;
  readonly description: string;
  readonly contact: string;
}

/** What people write and add to a report outlives its dialog, and the lock screen. */
export interface ReportStore {
  readonly open: boolean;
  /** How often the closed dialog was opened: each time it starts afresh. */
  readonly opens: number;
  readonly kind: ReportKind;
  /** The latest opening asked for a picture of the window. */
  readonly fromHere: boolean;
  readonly drafts: Readonly<Record<ReportKind, ReportDraft>>;
  /** The oldest first. */
  readonly shots: readonly ReportPicture[];

  open_(kind: ReportKind, picture?: ReportPicture | null, fromHere?: boolean): void;
  close(): void;
  setKind(kind: ReportKind): void;
  setDraft(kind: ReportKind, draft: Partial<ReportDraft>): void;
  addShots(pictures: readonly ReportPicture[]): void;
  removeShot(id: string): void;
  sent(kind: ReportKind): void;
}

const emptyDraft: ReportDraft = { title: "", description: "", contact: "" };
/**
 * Leaves out `opens` and `kind`, so a reset keeps them and the dialog's key goes on counting.
 */
const nothing = {
  open: false,
  fromHere: false,
  drafts: { issue: emptyDraft, feature: emptyDraft },
  shots: [],
};

function release(pictures: readonly ReportPicture[]): void {
  for (const { url } of pictures) URL.revokeObjectURL(url);
}

export const useReportStore = create<ReportStore>()((set, get) => ({
  ...nothing,
  opens: 0,
  kind: "issue",

  open_: (kind, picture = null, fromHere = false) => {
    // While the dialog is open, `opens` and `fromHere` keep their values, so it isn't remounted in
    // the middle of writing.
    const { open, opens, shots, fromHere: before } = get();
    const all = picture ? [...shots, picture] : shots;
    // The oldest make way: with a limit of 4, four shots and a new picture make five, and the
    // first is released. Within the limit this slice is empty.
    release(all.slice(0, -REPORT_LIMITS.screenshots));
    set({
      ...{ open: true, kind, shots: all.slice(-REPORT_LIMITS.screenshots) },
      opens: open ? opens : opens + 1,
      fromHere: open ? before : fromHere,
    });
  },
  close: () => set({ open: false }),
  setKind: (kind) => set({ kind }),
  setDraft: (kind, draft) =>
    set(({ drafts }) => ({ drafts: { ...drafts, [kind]: { ...drafts[kind], ...draft } } })),
  addShots: (pictures) => {
    const { shots } = get();
    // Measured again here, as shots may have been added while the pictures were compressed. Unlike
    // in `open_`, the newcomers past the limit are the ones dropped.
    const room = REPORT_LIMITS.screenshots - shots.length;
    release(pictures.slice(room));
    set({ shots: [...shots, ...pictures.slice(0, room)] });
  },
  removeShot: (id) => {
    const { shots } = get();
    release(shots.filter((shot) => shot.id === id));
    set({ shots: shots.filter((shot) => shot.id !== id) });
  },
  sent: (kind) => {
    const { drafts, shots } = get();
    release(shots);
    // The other kind's draft stays, and so does `open`, which lets the dialog show its thanks.
    set({ shots: [], drafts: { ...drafts, [kind]: emptyDraft } });
  },
}));

personLeft.on(() => {
  // Must come before the reset, which drops the last references to these URLs.
  release(useReportStore.getState().shots);
  useReportStore.setState(nothing);
});
