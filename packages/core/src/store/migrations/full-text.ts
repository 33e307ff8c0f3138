/**
 * The index keeps no text of its own: it reads `messages` by rowid. Removing an entry therefore takes
 * the exact text that was indexed, which only a trigger still has at hand.
 */
export const fullText = [
  `CREATE VIRTUAL TABLE messages_fts USING fts5(
    search_text,
    content = 'messages',
    content_rowid = 'rowid',
    tokenize = 'unicode61 remove_diacritics 2'
  )`,
  `CREATE TRIGGER messages_fts_ai AFTER INSERT ON messages BEGIN
    INSERT INTO messages_fts (rowid, search_text) VALUES (new.rowid, new.search_text);
  END`,
  `CREATE TRIGGER messages_fts_ad AFTER DELETE ON messages BEGIN
    INSERT INTO messages_fts (messages_fts, rowid, search_text)
      VALUES ('delete', old.rowid, old.search_text);
  END`,
  `CREATE TRIGGER messages_fts_au AFTER UPDATE OF search_text ON messages BEGIN
    INSERT INTO messages_fts (messages_fts, rowid, search_text)
      VALUES ('delete', old.rowid, old.search_text);
    INSERT INTO messages_fts (rowid, search_text) VALUES (new.rowid, new.search_text);
  END`,
];
