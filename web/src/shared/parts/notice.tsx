import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useTexts } from "../texts";
import { type Action, Button } from "./button";
import * as texts from "./texts";

/** One line that the player should know of now. `never` is for one that he may not want to see again. */
export const Notice = (props: {
    tone: "info" | "warning" | "bad";
    text: string;
    action?: Action;
    dismiss?: () => unknown;
    never?: () => unknown;
}) => {
    const t = useTexts(texts);
    return (
        <aside class={`notice ${props.tone}`} role="status">
            <p>{props.text}</p>
            {props.action && <Button do={props.action.do}>{props.action.text}</Button>}
            {props.dismiss && <Button do={props.dismiss}>{t.dismiss}</Button>}
            {props.never && (
                <button type="button" class="quiet" onClick={() => void props.never!()}>
                    {t.never}
                </button>
            )}
        </aside>
    );
};

interface Question {
    title: string;
    text?: string;
    /** What happens, as a verb: "Delete". */
    yes: string;
    /** Something would be lost. */
    danger?: boolean;
}

let show: ((question: Question | null) => void) | undefined;
let settle: ((answer: boolean) => void) | undefined;

/** Asks the player before something that he may not want; true if he does. */
export const ask = (question: Question) =>
    new Promise<boolean>((answer) => {
        settle?.(false);
        settle = answer;
        if (show) show(question);
        else answer(false);
    });

/** Where the questions of `ask` appear: once in a window. */
export const Questions = () => {
    const t = useTexts(texts);
    const [question, setQuestion] = useState<Question | null>(null);
    const dialog = useRef<HTMLDialogElement>(null);
    useLayoutEffect(() => {
        show = setQuestion;
        return () => (show = undefined);
    }, []);
    useLayoutEffect(() => {
        if (question && !dialog.current!.open) dialog.current!.showModal();
    }, [question]);
    if (!question) return null;
    const answer = (yes: boolean) => {
        dialog.current!.close(); // gives the focus back
        settle?.(yes);
        settle = undefined;
        setQuestion(null);
    };
    return (
        <dialog ref={dialog} onCancel={(event) => (event.preventDefault(), answer(false))}>
            <h2>{question.title}</h2>
            {question.text && <p>{question.text}</p>}
            <menu>
                <Button do={() => answer(false)}>{t.cancel}</Button>
                <Button main={!question.danger} first={!question.danger} danger={question.danger} do={() => answer(true)}>
                    {question.yes}
                </Button>
            </menu>
        </dialog>
    );
};
