import { create } from "zustand";
import { isNarrow } from "./narrow-window.ts";
import { personLeft } from "./window-signals.ts";

const COLLAPSED_KEY = "velmora.sidebarCollapsed";

/** The artifact that is shown beside its conversation. */
export interface OpenArtifact {
  readonly sessionId: string;
  readonly artifactId: string;
  /** Null for the newest. */
  readonly version: number | null;
  readonly view: "preview" | "code";
  readonly expanded: boolean;
}

/** What belongs to this window and not to the server. */
export interface UiStore {
  readonly sidebarCollapsed: boolean;
  /** In a narrow window the sidebar is a drawer over the page. */
  readonly drawerOpen: boolean;
  readonly paletteOpen: boolean;
  readonly joinCoopOpen: boolean;
  readonly artifact: OpenArtifact | null;
  /** The cell of the split view that the person works in. */
  readonly activeCell: string | null;

  toggleSidebar(): void;
  setDrawerOpen(open: boolean): void;
  setPaletteOpen(open: boolean): void;
  setJoinCoopOpen(open: boolean): void;
  openArtifact(sessionId: string, artifactId: string): void;
  updateArtifact(patch: Partial<OpenArtifact>): void;
  closeArtifact(): void;
  setActiveCell(cell: string | null): void;
}

export const useUiStore = create<UiStore>()((set, get) => ({
  sidebarCollapsed: wasCollapsed(),
  drawerOpen: false,
  paletteOpen: false,
  joinCoopOpen: false,
  artifact: null,
  activeCell: null,

  toggleSidebar: () => {
    if (isNarrow()) {
      set({ drawerOpen: !get().drawerOpen });
      return;
    }
    const sidebarCollapsed = !get().sidebarCollapsed;
    set({ sidebarCollapsed });
    keepCollapsed(sidebarCollapsed);
  },
  setDrawerOpen: (drawerOpen) => set({ drawerOpen }),
  setPaletteOpen: (paletteOpen) =>
    set(paletteOpen ? { paletteOpen, drawerOpen: false } : { paletteOpen }),
  setJoinCoopOpen: (joinCoopOpen) =>
    set(joinCoopOpen ? { joinCoopOpen, drawerOpen: false, paletteOpen: false } : { joinCoopOpen }),
  openArtifact: (sessionId, artifactId) =>
    set({ artifact: { sessionId, artifactId, version: null, view: "preview", expanded: false } }),
  updateArtifact: (patch) =>
    set(({ artifact }) => (artifact ? { artifact: { ...artifact, ...patch } } : {})),
  closeArtifact: () => set({ artifact: null }),
  setActiveCell: (activeCell) => set({ activeCell }),
}));

personLeft.on(() =>
  useUiStore.setState({
    drawerOpen: false,
    paletteOpen: false,
    joinCoopOpen: false,
    artifact: null,
    activeCell: null,
  }),
);

// A browser may refuse its storage: then the sidebar only forgets how it was.
function wasCollapsed(): boolean {
  try {
    return localStorage.getItem(COLLAPSED_KEY) === "1";
  } catch {
    return false;
  }
}

function keepCollapsed(collapsed: boolean): void {
  try {
    localStorage.setItem(COLLAPSED_KEY, collapsed ? "1" : "0");
  } catch {}
}
