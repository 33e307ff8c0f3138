/*
 * Holds the plain chats that fill the test stand, as data without logic of its own. Each scene
 * pairs what a person asks with the replies of the scripted model, and a reply is a list of parts:
 * thinking, text, a tool call, a fault or a wait. In these chats a reply with a call is followed
 * by another one that carries the closing text. The list is read twice in lived-in.ts: once to
 * make the model's rules, and once to send each ask as a message, so both sides stay in step by
 * themselves.
 */
import type { Conversation } from "./conversation.ts";

/**
 * Markdown with bold text, a table, a numbered list and a quote, so one answer shows several kinds
 * of block. The lines start at the left edge because any indentation would become part of the
 * text. The times depend on each other: nine hours from 21:00 is 06:00, 45 minutes of heating
 * leads to 06:45, and 40 minutes of baking ends at 07:25. Whoever moves one row has to move those
 * after it.
 */
const sourdough = `Let the fridge do the waiting. At **4 °C** the dough rises so slowly that an hour more or less doesn’t matter, and the crust gets better for it.

| When | What | How long |
| --- | --- | --- |
| 17:00 | Mix flour, water and starter | 10 min |
| 18:00 | Salt, then fold every half hour | 2 h |
| 21:00 | Shape, into the basket, into the fridge | 9 h |
| 06:00 | Oven to 250 °C, with the pot inside | 45 min |
| 06:45 | Bake: 20 min with the lid, 20 without | 40 min |

Two things decide whether it works:

1. **The starter is at its peak** when you mix: doubled, and domed on top.
2. **The dough has grown by half** before it goes into the fridge. In a cold kitchen this takes longer than two hours.

> If it’s still flat at 21:00, leave it out for another hour. The fridge can’t make up for that.`;

/**
 * Brings a code block, formulas and a diagram into one answer. Inside this template literal the
 * backticks of the fences are escaped, or they would end the string, and each backslash of a
 * formula is doubled, or \\f would turn into a form feed. A dollar sign needs no care unless a
 * brace follows it. The class is only text here, but its sums hold: an empty bucket at 5 tokens
 * per second has 0.5 after 100 ms and refuses, keeps that half, and lets a call through after
 * another 100 ms. A burst of 10 is back after 10 / 5 = 2 seconds.
 */
const bucket = `A token bucket fills at a steady rate and lets a call through as long as a token is left:

\`\`\`ts
export class TokenBucket {
  #tokens: number;
  #filledAt: number;

  constructor(
    readonly capacity: number,
    readonly perSecond: number,
    readonly now: () => number = Date.now,
  ) {
    this.#tokens = capacity;
    this.#filledAt = now();
  }

  /** Whether the call may go ahead. */
  take(): boolean {
    const now = this.now();
    const grown = ((now - this.#filledAt) / 1000) * this.perSecond;
    this.#tokens = Math.min(this.capacity, this.#tokens + grown);
    this.#filledAt = now;
    if (this.#tokens < 1) return false;
    this.#tokens -= 1;
    return true;
  }
}
\`\`\`

The clock is handed in, so a test doesn’t wait. A burst of $n$ calls is back after $t = \\frac{n}{r}$ seconds:

$$
t = \\frac{10}{5\\,\\mathrm{s}^{-1}} = 2\\,\\mathrm{s}
$$

\`\`\`mermaid
flowchart LR
  Call --> Token{Token left?}
  Token -- yes --> Through
  Token -- no --> Refused
\`\`\``;

/**
 * A whole page with its own script, which counts back 15 hours from breakfast in minutes. For
 * 08:00 that is 480 - 900 + 1440 = 1020, so 17:00, the same start as in the sourdough table. The
 * added day matters because the remainder of a negative number is negative in JavaScript; the last
 * remainder takes the day off again where it is too much, as for 16:00, which gives 1500, then 60,
 * so 01:00. The script stands below the elements it looks up, and calls show once itself so that
 * the line isn't empty before the first input. It joins strings with a plus, since a backtick
 * would end this literal.
 */
const planner = `<!doctype html>
<html>
  <body style="font: 16px system-ui; display: grid; place-items: center; min-height: 90vh">
    <main>
      <h1>Bread in the morning</h1>
      <label>Breakfast at <input type="time" id="at" value="08:00" /></label>
      <p id="start"></p>
      <script>
        const at = document.getElementById("at");
        const show = () => {
          const [hours, minutes] = at.value.split(":").map(Number);
          const start = (hours * 60 + minutes - 15 * 60 + 24 * 60) % (24 * 60);
          const text = [Math.floor(start / 60), start % 60].map((n) => String(n).padStart(2, "0"));
          document.getElementById("start").textContent = "Mix the dough at " + text.join(":");
        };
        at.oninput = show;
        show();
      </script>
    </main>
  </body>
</html>`;

/**
 * A fragment, not a whole page like the planner: its colours come from variables that it doesn't
 * define, so the page around it has to. The curve has no fill and shows only through its stroke.
 * Each S mirrors the control point before it, so 100 0 becomes 200 120 around the point 150 60,
 * and the line passes there without a kink. In SVG a smaller y is higher up, so the first arc is a
 * high tide.
 */
const tides = `<div class="box"><svg viewBox="0 0 400 120" role="img" aria-label="The tide over a day"><path d="M0 60 C50 0 100 0 150 60 S250 120 300 60 S380 10 400 30" fill="none" stroke="var(--text-accent)" stroke-width="3"/></svg><p>Two highs and two lows a day.</p></div><style>.box{color:var(--text-primary)}</style>`;

/**
 * Becomes a PNG in lived-in.ts before it is sent, so it has to stand alone, with its namespace and
 * its size. Later shapes cover earlier ones: sky, sun, sea, hull, then the two sails. The sea
 * starts at 380 and is 260 high, which reaches the lower edge at 640, and the sun ends at 290,
 * just above it. The answer in the chat speaks of one mast, two sails and a low sun, so a change
 * to the drawing may need a change there.
 */
const harbour = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="640"><defs><linearGradient id="s" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="#f6c28b"/><stop offset="1" stop-color="#7fa8b8"/></linearGradient></defs><rect width="960" height="640" fill="url(#s)"/><circle cx="700" cy="230" r="60" fill="#fff3dc"/><rect y="380" width="960" height="260" fill="#2f5d6b"/><path d="M200 400h260l-50 70H250z" fill="#7a3b2e"/><path d="M330 400V180l120 200z" fill="#fdf6ea"/><path d="M320 400V210l-80 170z" fill="#efe3cf"/></svg>`;

/**
 * Names of groups and projects work as keys: both chats with the group Trips land in the same one,
 * and another spelling would make a second. A chat without an age counts as 0 days old. The Lisbon
 * chat gets nothing but a fault, which still counts as the end of its turn. The story breaks off
 * in the middle of a sentence and then waits, so that it is still running when the tests look at
 * it.
 */
export const chats: readonly Conversation[] = [
  {
    title: "Sourdough that rises overnight",
    mode: "chat",
    pinned: true,
    age: 1,
    scenes: [
      {
        ask: "How do I time a sourdough so that I can bake it before breakfast?",
        replies: [
          [
            {
              thinking:
                "They want fresh bread in the morning without getting up at four. A cold proof overnight is the usual way. Exact times help more than a recipe.",
            },
            { text: sourdough },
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
    title: "Token bucket in TypeScript",
    mode: "chat",
    age: 2,
    scenes: [
      {
        ask: "Write a small token bucket in TypeScript.",
        replies: [[{ text: bucket }]],
      },
    ],
  },
  {
    title: "Bread planner",
    mode: "chat",
    project: "Bakery",
    scenes: [
      {
        ask: "Make me a page that tells when to mix the dough.",
        replies: [
          [
            { text: "I’ll make a small page with the time of breakfast on it." },
            {
              call: "artifact",
              args: {
                command: "create",
                identifier: "bread-planner",
                type: "html",
                title: "Bread planner",
                content: planner,
              },
            },
          ],
          [{ text: "Set the time of your breakfast, and it says when to start." }],
        ],
      },
    ],
  },
  {
    title: "What the photo shows",
    mode: "chat",
    age: 5,
    picture: { name: "harbour.png", svg: harbour },
    scenes: [
      {
        ask: "What kind of boat is this?",
        replies: [
          [
            {
              text: "A **sloop**: one mast, a mainsail and a jib. The low sun behind it makes this late afternoon, so the wind has probably eased already.",
            },
          ],
        ],
      },
    ],
  },
  {
    title: "Posters for the harbour festival",
    mode: "chat",
    age: 4,
    scenes: [
      {
        ask: "Paint three posters for the harbour festival.",
        replies: [
          [
            { text: "Three moods of the same evening:" },
            {
              call: "GenerateImage",
              args: {
                prompt:
                  "A poster of a small harbour at dusk: one sailing boat on calm water, low hills behind it, a large sun close to the horizon. Flat shapes like an old travel poster, few warm colours, room for a title at the top.",
                aspect_ratio: "2:3",
                count: 3,
              },
            },
          ],
          [{ text: "The first leaves the most room for the date." }],
        ],
      },
      {
        ask: "Now a short clip of the boat, and a tune for it.",
        replies: [
          [
            {
              call: "GenerateVideo",
              args: { prompt: "A sailing boat leaves the harbour, the camera follows", seconds: 4 },
            },
            {
              call: "GenerateAudio",
              args: {
                kind: "music",
                prompt: "A calm tune on a harp, like small waves",
                seconds: 6,
              },
            },
            {
              call: "GenerateAudio",
              args: { kind: "speech", text: "Welcome to the harbour festival.", voice: "v1" },
            },
          ],
          [{ text: "Both loop, so you can let them run at the entrance." }],
        ],
      },
    ],
  },
  {
    title: "How tides work",
    mode: "chat",
    age: 12,
    scenes: [
      {
        ask: "Why are there two high tides a day?",
        replies: [
          [
            {
              call: "inline_visual",
              args: {
                title: "The tide over a day",
                html: tides,
                description: "A curve with two highs and two lows.",
              },
            },
          ],
          [
            {
              text: "The moon pulls the near side of the sea harder than the earth’s middle, and the middle harder than the far side. So the water stands high on **both** sides, and the earth turns through both in a day.",
            },
          ],
        ],
      },
    ],
  },
  {
    title: "Two days in Lisbon",
    mode: "chat",
    group: "Trips",
    scenes: [
      {
        ask: "What should I see in Lisbon in two days?",
        replies: [[{ fault: "bad-key", message: "Your key has expired." }]],
      },
    ],
  },
  {
    title: "Night train to Vienna",
    mode: "chat",
    group: "Trips",
    age: 3,
    unread: true,
    scenes: [
      {
        ask: "Is there a night train to Vienna?",
        replies: [[{ text: "Yes, from Zurich at 21:40. It arrives at 07:55." }]],
      },
    ],
  },
  {
    title: "A story that takes its time",
    mode: "chat",
    now: "running",
    scenes: [
      {
        ask: "Tell me a very long story about a lighthouse.",
        replies: [
          [
            {
              text: "The lamp had burned for a hundred and eleven years before anybody asked who lit it.\n\nMarit didn’t ask either. She had come for the quiet, and because",
              pieces: 8,
            },
            { wait: 3_600_000 },
          ],
        ],
      },
    ],
  },
  {
    title: "Old shopping list",
    mode: "chat",
    archived: true,
    age: 60,
    scenes: [{ ask: "Sort my shopping list.", replies: [[{ text: "1. Flour\n2. Salt" }]] }],
  },
];
