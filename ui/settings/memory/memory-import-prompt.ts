/** What people ask their other assistant. The import relies on the headings and the code block. */
export const MEMORY_IMPORT_PROMPT = `Please export everything you have stored or learned about me, so that I can bring it to another assistant. Copy it word for word: don't summarise, merge or leave anything out, even if it seems small or out of date.

Sort it into these sections, in this order. Skip a section only when there is nothing in it.

1. Instructions: explicit rules I gave you about tone, format, style, length or language, things to always or never do, and corrections. Take these only from your stored memories, not from this chat.
2. Identity: my name, age, where I live, education, family and relationships, and the languages I speak.
3. Career: my roles and companies, now and before, and my skills.
4. Interests: my hobbies and interests, each with everything you know about it.
5. People: the people in my life. One entry per fact, each starting with the person's name.
6. Projects: what I work on. One entry per fact, each starting with the project's name: what it is, where it stands, and what was decided so far.
7. Preferences: my opinions and tastes, and how I like to work.

Use exactly this format:
- Put each section under its own Markdown header, such as "## Identity".
- Write one entry per line, oldest first, as "[YYYY-MM-DD] - Entry". When you don't know the date, write "[unknown]" in its place.
- Put the whole export into one single code block, so that I can copy it at once.

After the code block, tell me whether this is everything you know about me. If something is missing because the answer would be too long, say so, and go on when I ask you to.`;
