import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useWhen } from "../areas/reminders/when";
import { call, type Failure } from "../shared/call";
import { steadyNow, withSteadyEnd } from "../shared/clock";
import { useEnd, useEvent } from "../shared/hooks";
import { asksForReminder, deliver, type Line } from "../shared/lines";
import { isBeingRead } from "../shared/reminder_replies";
import { voiceControl } from "../shared/speaker";
import { useTexts } from "../shared/texts";
import { ChatBox, type Said } from "./chat_box";
import { type CommandResult, saidFor, shownOf } from "./command_result";
import { type Answer, type OpenReply, save } from "./open_reminder";
import { isPlaying, playOn, showPanel, useFit } from "./panel_window";
import { useReading } from "./reading";
import { type Heard, tell } from "./runtime";
import * as texts from "./texts";
import { troubleIn } from "./trouble";

/** "tarn:companion-input-focus-request" */
interface FocusRequest {
    generation: number;
    attempt: number;
}

const inline = 76;
const fit = (height: number) =>
    call("companion_input_panel_resize", { height, layoutMode: height > inline ? "stacked" : "inline" });

/** During a match the coach's overlay takes questions. */
const ask = async ({ text }: Line) => {
    const { enabled } = await voiceControl<{ enabled: boolean }>("live_question_gate", {});
    return enabled && (await voiceControl<{ accepted: boolean }>("live_question_text", { text })).accepted;
};

const takeKeyboard = ({ generation, attempt }: FocusRequest) => {
    const field = document.querySelector("textarea")!;
    field.focus();
    const focused = document.hasFocus() && document.activeElement === field;
    return call("companion_input_focus_report", { generation, attempt, focused });
};

/**
 * The window with the text box fades while the player turns to something else, before the program hides it. In a match
 * a reminder that waits for his answer stays until he has read it.
 */
const useFading = (isAsked: boolean) => {
    const [fades, setFades] = useState(false);
    const asked = useRef<FocusRequest>();
    const owesAnswer = useRef(isAsked);
    owesAnswer.current = isAsked;
    useEvent("tarn:companion-input-blur-hide-request", () => {
        if (owesAnswer.current) void playOn().catch(reportError);
        else setFades(true);
    });
    useEvent<FocusRequest>("tarn:companion-input-focus-request", (request) => {
        setFades(false);
        asked.current = request;
        void takeKeyboard(request).catch(reportError);
    });
    useLayoutEffect(() => {
        // The keyboard may come only after it was asked for, or before this page could be asked.
        const stay = () => {
            setFades(false);
            void tell("tarn:companion-writing", true).catch(reportError);
            if (asked.current) void takeKeyboard(asked.current).catch(reportError);
            else document.querySelector("textarea")!.focus();
        };
        const leave = () => void tell("tarn:companion-writing", false).catch(reportError);
        if (document.hasFocus()) stay();
        else leave(); // opened to be read, while he plays
        addEventListener("focus", stay);
        addEventListener("blur", leave);
        return () => {
            removeEventListener("focus", stay);
            removeEventListener("blur", leave);
        };
    }, []);
    return fades;
};

export const Chat = () => {
    const t = useTexts(texts);
    const [line, write] = useState("");
    const [busy, setBusy] = useState(false);
    const waits = useRef(false);
    waits.current = busy;
    const [said, setSaid] = useState<Said>();
    const [open, setOpen] = useState<OpenReply | null>(null);
    const [{ hearing, trouble }, setHeard] = useState<Heard>({ hearing: null });
    const [key, setKey] = useState("");
    useEvent<string>("tarn:companion-talk-key", setKey);
    const fades = useFading(open !== null);
    useFit(fit);
    const when = useWhen();

    const show = (told: CommandResult) => {
        const { open, text } = shownOf(told, when);
        setOpen(open && withSteadyEnd(open));
        setHeard({ hearing: null });
        const { result } = told;
        const isNews = result?.message && (waits.current || !isBeingRead(result)); // what else is read he doesn't wait for
        if (isNews) setSaid((now) => ({ own: result.heardText ?? now?.own, text }));
    };
    useEvent<CommandResult>("tarn:companion-command-result", show);
    useEvent<Heard>("tarn:companion-heard", (now) =>
        setHeard((before) => (now.hearing || now.trouble ? now : { ...before, hearing: null })),
    );
    useLayoutEffect(() => void voiceControl<CommandResult | null>("command_state", {}).then((state) => state && show(state), reportError), []);
    useEnd(open?.expiresAtMs, () => setOpen(null));

    // He begins anew whenever he opens it, unless he owes an answer.
    const forget = useRef(() => {});
    forget.current = () => {
        if (!open) setSaid(undefined);
        setHeard({ hearing: null });
    };
    useLayoutEffect(() => {
        const appear = () => forget.current();
        document.addEventListener("visibilitychange", appear);
        return () => document.removeEventListener("visibilitychange", appear);
    }, []);

    const attempt = async (act: () => Promise<unknown>) => {
        setBusy(true);
        await act().catch((failure: Failure) => setSaid((now) => ({ own: now?.own, ...troubleIn(t, failure.code) })));
        setBusy(false);
    };
    const reminderThatWaits = async () => {
        const state = await voiceControl<CommandResult | null>("command_state", {});
        return state && shownOf({ ...state, result: null }, when).open;
    };
    /** The answer to a question is told elsewhere, and the reminder still waits for his, below the words that made it. */
    const askAside = (saidBefore?: Said) => async (line: Line) => {
        if (!(await ask(line))) return false;
        const waiting = await reminderThatWaits();
        setSaid({ own: waiting ? saidBefore?.own : line.text });
        setOpen(waiting && withSteadyEnd(waiting));
        return true;
    };
    const send = () => {
        const text = line.trim();
        if (!text) return void (open?.preview && save(open, answer));
        if (busy) return;
        write("");
        setOpen(null);
        setHeard({ hearing: null });
        setSaid({ own: text });
        const isReminder = asksForReminder.test(text); // his next Enter saves it, so he keeps the keyboard until then
        if (!isReminder) void playOn().catch(reportError);
        void attempt(async () => {
            const isTaken = await deliver({ control: voiceControl, question: askAside(said) }, { text, by: "text", endedAt: steadyNow() });
            if (isTaken || (await isPlaying())) return;
            setSaid({ own: text, text: t.noMatch }); // it may well be what he says during a match
        })
            .then(async () => void (isReminder && !(await reminderThatWaits()) && (await playOn())))
            .catch(reportError);
    };
    const answer: Answer = (op, keys) => {
        if (open) setSaid({ own: saidFor(open, said).own }); // he may have told of something else since
        setOpen(null);
        void playOn().catch(reportError);
        void attempt(() => voiceControl(op, keys));
    };
    const isCoachsTurn = trouble === "game_voice_active" && key !== "";
    const latest = open && !said?.text ? saidFor(open, said) : said;
    const shown: Said | undefined = isCoachsTurn ? { text: t.talkKey(key) } : trouble ? troubleIn(t, trouble) : latest;
    const rule = open?.preview?.rule ?? open?.pendingRule;
    const asked = rule ? [rule.text, ...(rule.branches ?? [rule]).map(when)] : [];
    useReading([shown?.text ?? shown?.own, ...asked].join(" "), busy || hearing !== null);
    return (
        <ChatBox
            line={line}
            said={shown}
            talkKey={key}
            close={() => void showPanel("input_panel", false).catch(reportError)}
            open={open && !trouble ? open : undefined}
            {...{ write, send, answer, hearing, busy, fades }}
        />
    );
};
