import { type ScriptedAnswer, ScriptedAnswers } from "./scripted-answers.ts";

export interface JobOptions {
  readonly apiKey?: string;
  /** What the service says to the next jobs; afterwards it takes them. */
  readonly answers?: readonly ScriptedAnswer[];
  /** What the next looks at a job show; afterwards it's done. */
  readonly looks?: readonly ScriptedAnswer[];
}

/** Of a service that takes a job and is then asked how it gets on. */
export class JobScript {
  readonly apiKey: string;
  readonly answers: ScriptedAnswers;
  readonly looks: ScriptedAnswers;

  constructor({ apiKey = "right-key", answers, looks }: JobOptions) {
    this.apiKey = apiKey;
    this.answers = new ScriptedAnswers(answers);
    this.looks = new ScriptedAnswers(looks);
  }
}
