import { useLayoutEffect, useRef } from "preact/hooks";
import type { Hearing } from "../shared/talk";
import { useTexts } from "../shared/texts";
import { type Answer, OpenReminder, type OpenReply } from "./open_reminder";
import * as texts from "./texts";
import { type Group, openSettings } from "./trouble";

const longestLine = 1200;

export interface Said {
    /** What the player has said, as it was understood. */
    own?: string;
    text?: string;
    /** Where he can do something about it. */
    settings?: Group;
}

const Line = (props: { text: string; write: (text: string) => void; send: () => void; close: () => void; busy: boolean }) => {
    const t = useTexts(texts);
    const field = useRef<HTMLTextAreaElement>(null);
    useLayoutEffect(() => {
        // Measured from the smallest, or it would never shrink.
        field.current!.style.height = "";
        field.current!.style.height = `${field.current!.scrollHeight}px`;
    }, [props.text]);
    const press = (event: KeyboardEvent) => {
        // Enter and Escape belong to the input method while a word is being composed.
        if (event.isComposing || event.keyCode === 229) return;
        if (event.key === "Escape") props.close();
        else if (event.key === "Enter" && !event.shiftKey) props.send();
        else return;
        event.preventDefault();
    };
    const canSend = props.text.trim() !== "" && !props.busy;
    return (
        <form onSubmit={(event) => event.preventDefault()}>
            <textarea
                ref={field}
                rows={1}
                maxLength={longestLine}
                placeholder={t.write}
                aria-label={t.write}
                spellcheck={false}
                value={props.text}
                onInput={(event) => props.write(event.currentTarget.value)}
                onKeyDown={press}
            />
            <button type="button" class="send" aria-label={t.send} disabled={!canSend} onClick={props.send}>
                <svg viewBox="0 0 16 16">
                    <path d="M8 13V3M3.5 7.5 8 3l4.5 4.5" />
                </svg>
            </button>
        </form>
    );
};

export const SettingsLink = ({ group }: { group: Group }) => (
    <button type="button" class="link" onClick={() => void openSettings(group).catch(reportError)}>
        {useTexts(texts).settings}
    </button>
);

/** Where the player writes to the companion, and reads what has come of it. */
export const ChatBox = (props: {
    line: string;
    write: (line: string) => void;
    send: () => void;
    close: () => void;
    answer: Answer;
    said?: Said;
    /** A reminder that waits for his answer. */
    open?: OpenReply;
    hearing?: Hearing;
    busy?: boolean;
    /** With which he speaks during a match; empty when he has none. */
    talkKey: string;
    fades?: boolean;
}) => {
    const t = useTexts(texts);
    const { said, open, hearing } = props;
    const text = hearing ? t[hearing] : said?.text;
    /** Wherever he clicks, he can go on writing, unless he has marked what he reads. */
    const goOnWriting = (event: MouseEvent) => {
        if (getSelection()?.isCollapsed !== false) (event.currentTarget as Element).querySelector("textarea")!.focus();
    };
    return (
        <section class={props.fades ? "panel chat fades" : "panel chat"} onClick={goOnWriting}>
            {(text || said?.own || open) && (
                <div class="answer" role="status">
                    {said?.own && !hearing && <p class="own">{said.own}</p>}
                    {text && <p class="scrolls">{text}</p>}
                    {said?.settings && !hearing && <SettingsLink group={said.settings} />}
                    {open && !hearing && <OpenReminder reply={open} answer={props.answer} />}
                </div>
            )}
            <Line text={props.line} write={props.write} send={props.send} close={props.close} busy={props.busy ?? false} />
            {props.talkKey && !text && !open && <small>{t.talkKey(props.talkKey)}</small>}
        </section>
    );
};
