import { z } from "zod";

// The page's content policy forbids code made of text, by which zod would otherwise check faster.
z.config({ jitless: true });
