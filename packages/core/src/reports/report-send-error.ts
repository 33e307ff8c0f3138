/** Why a report wasn't sent, as a sentence for the person who wrote it. */
export class ReportSendError extends Error {
  override readonly name = "ReportSendError";
  /** The collector's HTTP status, where it answered. */
  readonly status: number | undefined;

  constructor(message: string, status?: number) {
    super(message);
    this.status = status;
  }
}
