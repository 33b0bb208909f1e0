import { apiBase } from "../../shared/bootstrap";
import { Failure } from "../../shared/call";

// How the page asks the service to let a player in. All else is between the service and the program itself.

interface Admission {
    token: string;
    user: { username: string };
}

const longestMs = 10_000;

const ask = async (path: string, content: object) => {
    const answer = await fetch(`${apiBase}${path}`, {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify(content),
        signal: AbortSignal.timeout(longestMs),
    }).catch(() => {
        throw new Failure("connect");
    });
    const said = await answer.json().catch(() => null);
    if (answer.ok && said?.token) return said as Admission;
    throw new Failure(typeof said?.error === "string" ? said.error : "connect", said);
};

/** Services without passwords take an empty one; others refuse it with "invalid_credentials". */
export const admitByName = (identifier: string, password: string) => ask("/api/auth/login", { identifier, password });

/** `credential` is what Google says of the player. */
export const admitByGoogle = (credential: string) => ask("/api/auth/google", { provider: "google", credential });
