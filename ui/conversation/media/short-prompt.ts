/** As much of a prompt as a name for screen readers should hold. */
export const shortPrompt = (prompt: string) => prompt.slice(0, 200);
