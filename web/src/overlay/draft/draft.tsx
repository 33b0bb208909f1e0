import type { ComponentChildren } from "preact";
import { useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import { call } from "../../shared/call";
import { roles } from "../../shared/champion_pool";
import { isDraftWindowMoved, noteDraftWindowMoved, whenDraftWindowIsPutBack } from "../../shared/draft_window";
import { useEvent } from "../../shared/hooks";
import { useTexts } from "../../shared/texts";
import { type TrainingQuestion, useTrainingQuestion } from "../../shared/training";
import { type AlgoResult, newsOf } from "./advice";
import { CloseButton } from "./close_button";
import { reportInDraft } from "./draft_over";
import type { PanelName } from "./panel_frame";
import { Question } from "./question";
import { Choice, Lineup, Picks, Status } from "./sections";
import * as texts from "./texts";

interface Session {
    sessionKey?: string;
    bpFocusedRole?: string;
    trainingChallengePrompt?: TrainingQuestion | null;
}

/** Heard all the time: the program tells it before the page knows that there is a draft. */
export const useDraftNews = () => {
    const [result, setResult] = useState<AlgoResult | null>(null);
    const [session, setSession] = useState<Session | null>(null);
    useEvent<AlgoResult | null>("tarn:algo-result", (news) => setResult(news));
    useEvent<Session | null>("tarn:draft-session-update", (news) => setSession(news));
    return { result, session };
};

const tell = (command: string, args: Record<string, unknown>) => void call(command, args).catch(reportInDraft);
const chooseRole = (role: string) => tell("overlay_request_role_algo", { role, automatic: false });

const drag = (event: PointerEvent, panel?: PanelName) => {
    if (event.button !== 0 || (event.target as Element).closest("select, button")) return;
    if (!panel) noteDraftWindowMoved();
    tell("overlay_begin_rift_pregame_drag", { panel });
};

interface LayoutState {
    rail: boolean;
}
/** "compact" folds a window that has no room beside the client, "rail" any. */
const layoutAs = (view: "compact" | "expanded" | "rail", isMoved: boolean) => ({ view, docked: !isMoved });
const firstLayout = (isMoved: boolean) => layoutAs(isMoved ? "expanded" : "compact", isMoved);

/**
 * Beside the client the window is there from the start. Where there is no room it lies on the client, so it folds
 * itself, until the player wants to read it. Where he has put it himself, only he folds it.
 */
const useFolding = () => {
    const [isMoved, setMoved] = useState(isDraftWindowMoved);
    const [layout, setLayout] = useState(() => firstLayout(isMoved));
    const [isFolded, setFolded] = useState(false);
    const startAnew = (moved: boolean) => {
        setMoved(moved);
        setLayout(firstLayout(moved));
    };
    useLayoutEffect(() => {
        // The program knows it, too, and keeps it where the page couldn't: on a full disk.
        const learn = ({ docked }: { docked: boolean }) => {
            if (docked !== false || !layout.docked) return;
            noteDraftWindowMoved();
            startAnew(true);
        };
        call<{ docked: boolean }>("overlay_set_pregame_layout", { payload: layout }).then(learn).catch(reportInDraft);
    }, [layout]);
    useLayoutEffect(() => whenDraftWindowIsPutBack(() => startAnew(false)), []);
    useEvent<LayoutState>("tarn:pregame-layout-state", ({ rail }) => setFolded(rail));
    const fold = () => setLayout(layoutAs(isMoved ? "rail" : "compact", isMoved));
    return {
        isFolded,
        noticeMove: () => setMoved(isMoved || isDraftWindowMoved()),
        unfold: () => setLayout(layoutAs("expanded", isMoved)),
        fold: isMoved || layout.view === "expanded" ? fold : undefined,
    };
};

/** The window is as tall as what it says. */
const useHeight = (isFolded: boolean) => {
    const told = useRef(0);
    const page = useRef<HTMLElement>(null);
    useLayoutEffect(() => {
        const { current } = page;
        if (!current) return;
        const tellHeight = () => {
            const height = current.scrollHeight + current.offsetHeight - current.clientHeight;
            if (isFolded || height === told.current) return;
            told.current = height;
            tell("overlay_fit_pregame_text", { payload: { height } });
        };
        const changes = new MutationObserver(tellHeight);
        changes.observe(current, { childList: true, subtree: true, characterData: true });
        addEventListener("resize", tellHeight); // the player's text size changes its width
        tellHeight();
        return () => {
            changes.disconnect();
            removeEventListener("resize", tellHeight);
        };
    }, [isFolded]);
    return page;
};

/** Dragged out of the window, it becomes one of its own. */
const Part = ({ panel, children }: { panel: PanelName; children: ComponentChildren }) => (
    <section onPointerDown={(event) => drag(event, panel)}>{children}</section>
);

/** Beside the client while champions are chosen. `detached` are the parts that have a window of their own. */
export const Draft = ({ result, session, detached }: ReturnType<typeof useDraftNews> & { detached: readonly string[] }) => {
    const t = useTexts(texts);
    const news = useMemo(() => newsOf(result), [result]);
    const role = session?.bpFocusedRole || result?._role || "";
    const sessionKey = session?.sessionKey;
    const { question: challenge = null } = useTrainingQuestion(session?.trainingChallengePrompt);
    const { isFolded, noticeMove, unfold, fold } = useFolding();
    const page = useHeight(isFolded);
    useLayoutEffect(() => {
        if (!sessionKey || !detached.length) return;
        const view = { sessionKey, isLightTheme: false, normalizedAlgo: news, bp: { role }, challenge };
        // In the moment between two drafts the program refuses it, and is told anew right away.
        call("overlay_draft_panel_state", { request: { kind: "publish", view } }).catch(() => {});
    }, [news, role, sessionKey, challenge, detached.join()]);
    useEvent<string>("tarn:overlay-draft-panel-browse-role", (wanted) => chooseRole(wanted));

    if (isFolded)
        return (
            <button type="button" class="draft folded" onClick={unfold}>
                {t.folded}
            </button>
        );
    const docked = (panel: PanelName) => !detached.includes(panel);
    return (
        <main class="draft fitted" ref={page}>
            <header
                onPointerDown={(event) => {
                    drag(event);
                    noticeMove();
                }}
            >
                <i class="grip" title={t.move} />
                <Choice label={t.role} value={role} names={t.roles} options={roles} choose={chooseRole} />
                <Choice
                    label={t.style}
                    value={result?.stylePreference ?? "balanced"}
                    names={t.styles}
                    options={["balanced", "lane", "team"]}
                    choose={(style) => tell("settings_set_style_preference", { style })}
                />
                {fold && (
                    <button type="button" aria-label={t.fold} title={t.fold} onClick={fold}>
                        ▴
                    </button>
                )}
                <CloseButton />
            </header>
            {news.state !== "ready" && <Status state={news.state} />}
            {docked("draft_bp") && (
                <Part panel="draft_bp">
                    <Picks news={news} />
                </Part>
            )}
            {docked("draft_summary") && (
                <Part panel="draft_summary">
                    <Lineup news={news} />
                </Part>
            )}
            {challenge && docked("draft_challenge") && (
                <Part panel="draft_challenge">
                    <Question asked={challenge} />
                </Part>
            )}
        </main>
    );
};
