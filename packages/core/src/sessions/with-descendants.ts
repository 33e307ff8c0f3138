/** SQL for a session with its sub-agents, side chats and tracks, and theirs. ?1 is the session. */
export const withDescendants = `(
  WITH RECURSIVE family (id) AS (
    SELECT ?1
    UNION
    SELECT sessions.id FROM family JOIN sessions ON parent_session_id = family.id
  )
  SELECT id FROM family
)`;
