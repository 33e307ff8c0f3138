import { NewWorkSessionScreen } from "./new-work-session-screen.tsx";

/** The Code tab's home. */
export default function CodeHomePage() {
  return <NewWorkSessionScreen mode="code" />;
}
