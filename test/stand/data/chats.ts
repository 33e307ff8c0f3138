import type { Scene } from "./scene.ts";

export interface Conversation {
  readonly title: string;
  readonly mode: "chat" | "work" | "code";
  readonly scenes: readonly Scene[];
  readonly pinned?: boolean;
  /** Of the folders in `folders.ts`. */
  readonly folder?: string;
  readonly project?: string;
}

export const chats: readonly Conversation[] = [
  {
    title: "Sourdough that rises overnight",
    mode: "chat",
    pinned: true,
    scenes: [
      {
        ask: "How do I time a sourdough so that I can bake it before breakfast?",
        replies: [
          [
            {
              thinking:
                "They want to bake in the morning. A cold proof overnight is the usual way. I should give times.",
            },
            {
              text: "Let the fridge do the waiting. At **4 °C** the dough rises so slowly that an hour more or less doesn’t matter, and the crust gets better for it.\n\n| When | What | How long |\n| --- | --- | --- |\n| 17:00 | Mix flour, water and starter | 10 min |\n| 18:00 | Salt, then fold every half hour | 2 h |\n| 21:00 | Shape, into the basket, into the fridge | 9 h |\n| 06:00 | Oven to 250 °C, with the pot inside | 45 min |\n| 06:45 | Bake: 20 min with the lid, 20 without | 40 min |\n\nTwo things decide whether it works:\n\n1. **The starter is at its peak** when you mix: doubled, and domed on top.\n2. **The dough has grown by half** before it goes into the fridge. In a cold kitchen this takes longer than two hours.\n\n> If it’s still flat at 21:00, leave it out for another hour. The fridge can’t make up for that.\n",
            },
          ],
        ],
      },
      {
        ask: "And if my kitchen is at 28 degrees?",
        replies: [
          [
            {
              text: "Then halve the folding time and use **cold water**, around 10 °C. Warm dough runs away from you: shape it as soon as it has grown by a third.",
            },
          ],
        ],
      },
    ],
  },
  {
    title: "Rate limiter in TypeScript",
    mode: "chat",
    scenes: [
      {
        ask: "Write a small token bucket in TypeScript, with a test.",
        replies: [
          [
            {
              text: 'A token bucket fills at a steady rate and lets a call through as long as a token is left:\n\n```ts\nexport class TokenBucket {\n  #tokens: number;\n  #filledAt: number;\n\n  constructor(\n    readonly capacity: number,\n    readonly perSecond: number,\n    readonly now: () => number = Date.now,\n  ) {\n    this.#tokens = capacity;\n    this.#filledAt = now();\n  }\n\n  /** Whether the call may go ahead. */\n  take(): boolean {\n    const now = this.now();\n    const grown = ((now - this.#filledAt) / 1000) * this.perSecond;\n    this.#tokens = Math.min(this.capacity, this.#tokens + grown);\n    this.#filledAt = now;\n    if (this.#tokens < 1) return false;\n    this.#tokens -= 1;\n    return true;\n  }\n}\n```\n\nThe clock is handed in, so the test doesn’t wait:\n\n```ts\ntest("refills over time", () => {\n  let now = 0;\n  const bucket = new TokenBucket(2, 1, () => now);\n  expect([bucket.take(), bucket.take(), bucket.take()]).toEqual([true, true, false]);\n  now = 1000;\n  expect(bucket.take()).toBe(true);\n});\n```\n\nThe rate is $r = \\frac{n}{t}$: with `perSecond: 5`, a burst of ten needs two seconds to come back.\n',
            },
          ],
        ],
      },
    ],
  },
  {
    title: "",
    mode: "chat",
    scenes: [
      {
        ask: "What should I see in Lisbon in two days?",
        replies: [[{ fault: "quota" }], [{ fault: "quota" }], [{ fault: "quota" }]],
      },
    ],
  },
];
