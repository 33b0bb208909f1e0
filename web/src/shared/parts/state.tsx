import type { ComponentChildren } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";
import { type Failure } from "../call";
import { meaningOf, wordsFor } from "../errors";
import { open } from "../router";
import { type Source, useSource } from "../source";
import { useTexts } from "../texts";
import { type Action, Button } from "./button";
import * as texts from "./texts";

export type StateKind = "loading" | "failed" | "signed-out" | "client-closed" | "empty";

const loadingAfterMs = 200;

/** What quick answers never let the player see. */
const Loading = ({ text }: { text: string }) => {
    const [late, setLate] = useState(false);
    useLayoutEffect(() => {
        const timer = setTimeout(() => setLate(true), loadingAfterMs);
        return () => clearTimeout(timer);
    }, []);
    return (
        <p class="state loading" role="status">
            {late && text}
        </p>
    );
};

/** Stands where content would: why there is none, and what can be done about it. */
export const State = ({ kind, text, action }: { kind: StateKind; text?: string; action?: Action }) => {
    const t = useTexts(texts);
    if (kind === "loading") return <Loading text={text ?? t.loading} />;
    const usual = { failed: t.broken, "signed-out": t.signedOut, "client-closed": t.clientClosed, empty: t.empty };
    return (
        <div class={`state ${kind}`} role="status">
            <p>{text ?? usual[kind]}</p>
            {action && <Button do={action.do}>{action.text}</Button>}
        </div>
    );
};

/** The state that a failure leaves a page in. */
export const Failed = (props: { failure: Failure; again: () => unknown; errors?: Partial<Record<string, string>> }) => {
    const t = useTexts(texts);
    // Asking again leads to nothing.
    if (meaningOf(props.failure.code) === "notOffered") return <State kind="empty" text={wordsFor(props.failure, props.errors)} />;
    const meaning = props.errors?.[props.failure.code] ? "own" : meaningOf(props.failure.code);
    if (meaning === "signedOut")
        return <State kind="signed-out" action={{ text: t.signIn, do: () => open("/settings/account") }} />;
    if (meaning === "clientClosed") return <State kind="client-closed" />;
    return <State kind="failed" text={wordsFor(props.failure, props.errors)} action={{ text: t.tryAgain, do: props.again }} />;
};

const isEmpty = (value: unknown) => value === null || (Array.isArray(value) && value.length === 0);

/**
 * Shows its children once the source has a value, and else why it hasn't. `empty` is said of null and of an empty list;
 * `errors` are the page's own sentences for codes.
 */
export const Await = <T,>(props: {
    of: Source<T>;
    empty?: string;
    errors?: Partial<Record<string, string>>;
    children: (value: NonNullable<T>) => ComponentChildren;
}) => {
    const { value, failure, again } = useSource(props.of);
    if (value === undefined) return failure ? <Failed failure={failure} again={again} errors={props.errors} /> : <State kind="loading" />;
    if (isEmpty(value)) return <State kind="empty" text={props.empty} />;
    return <>{props.children(value as NonNullable<T>)}</>;
};
