export interface Notification {
  readonly title: string;
  readonly body: string;
  readonly clicked?: () => void;
}

export interface Notifications {
  /** Returns the function that takes it back. */
  show(notification: Notification): () => void;
}
