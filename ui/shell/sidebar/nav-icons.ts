/** Rows that lead to the same kind of thing have the same icon. */
export { Folder as ProjectIcon, ListTodo as CoworkIcon, Users as CoopIcon } from "lucide-react";
