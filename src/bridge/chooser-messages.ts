/** What the person is asked for: a folder, a file, or a place for a new file. */
export interface ChooserQuestion {
  readonly id: number;
  readonly kind: "folder" | "file" | "target";
  readonly title: string;
  readonly folder: string;
  /** Proposed for a new file. */
  readonly name: string;
  readonly showHidden: boolean;
}

export interface ChooserFolder {
  readonly path: string;
  /** Null at the top. */
  readonly parent: string | null;
  readonly entries: readonly {
    readonly name: string;
    readonly path: string;
    readonly isFolder: boolean;
  }[];
}
