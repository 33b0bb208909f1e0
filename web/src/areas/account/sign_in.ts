import { useLayoutEffect, useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { addressNow, back } from "../../shared/router";
import { source } from "../../shared/source";
import { currentLocale } from "../../shared/texts";

/** An attempt to sign in. It goes on while the player looks at other pages, or at his browser. */
interface Attempt {
    by?: "name" | "google";
    /** The player has done his part; only the service is asked now, and that he can't call off. */
    isAsking?: boolean;
    failed?: { by: "name" | "google"; failure: Failure };
    /** The service wants a password, which it says when it gets none. */
    secured?: boolean;
}

let attempt: Attempt = {};
const watching = new Set<() => void>();

const change = (to: Attempt) => {
    attempt = to;
    watching.forEach((changed) => changed());
};

export const useAttempt = () => {
    const [shown, show] = useState(attempt);
    useLayoutEffect(() => {
        const changed = () => show(attempt);
        watching.add(changed);
        changed();
        return () => void watching.delete(changed);
    }, []);
    return shown;
};

// Nothing went wrong: the player ended it himself, or has signed in or out elsewhere meanwhile.
const isOver = ({ code, answer }: Failure) => code === "google_sign_in_cancelled" || (answer as { stale?: boolean })?.stale === true;

type Login = { identifier: string; password: string } | { credential: string };

const signIn = async (by: "name" | "google", ask: () => Promise<Login>) => {
    const { secured } = attempt;
    change({ by, secured });
    try {
        const payload = await ask();
        change({ by, isAsking: true, secured });
        await call("auth_sign_in", { payload });
        change({});
        if (addressNow() === "/settings/account") back(); // there is nothing left to do here
        return true;
    } catch (error) {
        const failure = error as Failure;
        if (failure.code === "invalid_credentials" && !secured) change({ secured: true });
        else if (isOver(failure)) change({ secured });
        else change({ failed: { by, failure }, secured });
        return false;
    }
};

/** The name that the player signs in with. His matches belong to it, so that it stands there the next time. */
export const rememberedLogin = source<{ identifier: string } | null>({ ask: "auth_read_remembered_login", everyones: true });

export const signInByName = async (identifier: string, password: string) => {
    const login = { identifier };
    const remember = async () => (await call("auth_persist_remembered_login", { payload: login }), login);
    // Services without passwords take an empty one; others refuse it with "invalid_credentials".
    const done = await signIn("name", async () => ({ identifier, password }));
    if (done) await rememberedLogin.save(login, remember).catch(reportError);
    return done;
};

let requestId = "";

export const signInByGoogle = (clientId: string) =>
    signIn("google", async () => {
        requestId = crypto.randomUUID();
        const request = { clientId, locale: currentLocale(), requestId };
        return call<{ credential: string }>("auth_google_sign_in", request); // what Google says of him
    });
export const cancelGoogle = () => call("auth_google_cancel_sign_in", { requestId }).catch(reportError);

/** Every page hears of it, and forgets what belongs to the player. */
export const signOut = async () => {
    await call("auth_sync_token_to_runtime", { token: "" });
    return undefined;
};
