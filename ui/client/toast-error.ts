import { toast } from "sonner";
import { describeError } from "./describe-error.ts";

/** Tells the person what failed, for actions that have no place of their own to say it. */
export const toastError = (error: unknown) => void toast.error(describeError(error).message);
