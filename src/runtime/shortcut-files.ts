/** A Windows shortcut. */
export interface ShortcutFile {
  readonly target: string;
  readonly icon?: string;
  readonly iconIndex?: number;
  readonly appUserModelId?: string;
}

export interface ShortcutFiles {
  /** Null when it can't be read. */
  read(path: string): Promise<ShortcutFile | null>;
  /** Keeps what the change doesn't name. Whether it could be written. */
  update(path: string, change: ShortcutFile): Promise<boolean>;
}
