/** An answer with everything that markdown can hold. */
export const sampleAnswer = `The first rise is about **flavour**, the second about **shape**. It costs $5 to $10, and \`src/main/log.ts\` says so.

## If you’re in a hurry

- Keep the first rise and cut the second to 20 minutes, see [the guide](https://example.org/bread).
- Bake flatbreads:
  1. They forgive a *missing* second rise.
  2. They are ~~hard~~ easy.
- [x] Done
- [ ] Not done

> Don’t add more yeast than \`2%\` of the flour’s weight, or it will taste of it.

| Rise | What it does | At 24 °C |
| --- | --- | --- |
| First | Flavour, strength | 90 min |
| Second | Even crumb, oven spring | 45 min |

The rate is $r = \\frac{n}{t}$, and in full:

$$\\int_0^1 x^2\\,dx = \\frac{1}{3}$$

\`\`\`ts
/** Whether the call may go ahead. */
export function take(now: number): boolean {
  const grown = ((now - filledAt) / 1000) * perSecond; // a long comment that makes this line much wider than any column
  return tokens >= 1 ? "yes" === \`\${grown}\` : false;
}
\`\`\`

\`\`\`bash
npm ci && npm start
\`\`\`

\`\`\`mermaid
flowchart LR
  A[Flour] -->|water| B(Dough)
  B --> C{Risen?}
  C -->|yes| D[Oven]
  C -->|no| B
\`\`\`

\`\`\`mermaid
flowchart LR
  A[Flour
\`\`\`

### A smaller heading

Text after it, with a [local path](ui/README.md), H~2~O and a footnote.[^1]

---

[^1]: The footnote.
`;
