/** Why a change that the person asked for wasn't made. */
export class MemoryError extends Error {
  readonly code: "not_found" | "forbidden" | "invalid_input" | "model_unavailable";

  constructor(code: MemoryError["code"], message: string) {
    super(message);
    this.code = code;
  }
}

export class MemoryNotFoundError extends MemoryError {
  constructor() {
    super("not_found", "That memory no longer exists.");
  }
}

export class MemoryEditingOffError extends MemoryError {
  constructor() {
    super(
      "forbidden",
      "Editing memory by hand is turned off. An administrator can turn it on in Settings.",
    );
  }
}

export class MemoryInvalidError extends MemoryError {
  constructor(message: string) {
    super("invalid_input", message);
  }
}

export class ModelChoiceError extends MemoryError {
  constructor() {
    super("model_unavailable", "The chosen model isn’t available. Choose another one, or Default.");
  }
}

/** The person has reached a usage limit, so no model was asked. */
export class MemoryLimitError extends Error {}
