import { source } from "./source";

/** Who is signed in; null when nobody is. */
export const session = source<{ user?: string } | null>({
    ask: "auth_read_session",
    event: ["tarn:auth-session-updated", "tarn:token-updated"],
});
