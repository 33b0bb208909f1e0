import "./account.css";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { bootstrap } from "../../shared/bootstrap";
import { wordsFor } from "../../shared/errors";
import { ActionRow, Button, Row } from "../../shared/parts";
import { useDraft } from "../../shared/router";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { cancelGoogle, rememberedLogin, signInByGoogle, signInByName, signOut, useAttempt } from "./sign_in";
import * as texts from "./texts";

const longestName = 64;

const useRefusal = (by: "name" | "google") => {
    const { refusals } = useTexts(texts);
    const { failed } = useAttempt();
    return failed?.by === by ? wordsFor(failed.failure, refusals) : undefined;
};

/** The player writes into it at once, unless he is searching for something. `isProposed` is a text that isn't his own: he
 * replaces it by writing. */
const Field = (props: { label: string; text: string; write: (text: string) => void; isProposed?: boolean; secret?: boolean }) => {
    const field = useRef<HTMLInputElement>(null);
    useLayoutEffect(() => {
        if (document.activeElement?.matches("[type=search]")) return;
        field.current!.focus();
        if (props.isProposed) field.current!.select();
    }, []);
    return (
        <input
            ref={field}
            class="field"
            type={props.secret ? "password" : "text"}
            aria-label={props.label}
            placeholder={props.label}
            maxLength={props.secret ? undefined : longestName}
            spellcheck={false}
            value={props.text}
            onInput={(event) => props.write(event.currentTarget.value)}
        />
    );
};

const ByName = ({ remembered }: { remembered: string }) => {
    const t = useTexts(texts);
    const { by, secured } = useAttempt();
    const name = useDraft("account name", remembered);
    const [password, writePassword] = useState("");
    const refusal = useRefusal("name");
    const isReady = !by && name.text.trim() !== "";
    const begin = async () => {
        if (isReady && (await signInByName(name.text.trim(), password))) name.done();
    };
    const enter = (event: KeyboardEvent) => event.key === "Enter" && event.target instanceof HTMLInputElement && void begin();
    return (
        <Row group tall label={t.name} note={secured ? t.passwordNote : t.nameNote} failed={refusal}>
            <div class="sign-in" onKeyDown={enter}>
                <Field label={t.name} text={name.text} write={name.write} isProposed={!name.isChanged} />
                {secured && <Field label={t.password} text={password} write={writePassword} secret />}
                <Button main disabled={!isReady} do={begin}>
                    {by === "name" ? t.signingIn : t.signIn}
                </Button>
            </div>
        </Row>
    );
};

const ByGoogle = ({ clientId }: { clientId: string }) => {
    const t = useTexts(texts);
    const { by, isAsking } = useAttempt();
    const refusal = useRefusal("google");
    const isInBrowser = by === "google" && !isAsking;
    return (
        <Row group label={t.google} note={isInBrowser ? t.inBrowser : undefined} failed={refusal}>
            {isInBrowser ? (
                <Button do={cancelGoogle}>{t.cancel}</Button>
            ) : (
                <Button disabled={by !== undefined} do={() => signInByGoogle(clientId)}>
                    {by === "google" ? t.signingIn : t.useGoogle}
                </Button>
            )}
        </Row>
    );
};

export default () => {
    const t = useTexts(texts);
    const { value: user } = useSource(session);
    const { value: remembered, failure: forgotten } = useSource(rememberedLogin);
    const googleClientId = bootstrap?.googleClientId;
    if (user) return <ActionRow label={t.signedIn} note={user.user} action={{ text: t.signOut, do: signOut }} />;
    if (user === undefined || (remembered === undefined && !forgotten)) return null;
    return (
        <>
            <ByName remembered={remembered?.identifier ?? ""} />
            {googleClientId && <ByGoogle clientId={googleClientId} />}
        </>
    );
};
