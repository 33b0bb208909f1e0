import { useLayoutEffect, useState } from "preact/hooks";
import { steadyNow, withSteadyEnd } from "../shared/clock";
import { useEvent, useKept, useLocale } from "../shared/hooks";
import { native } from "../shared/native";
import { useVoice, voice } from "../shared/speaker";
import { type Locale, useTexts } from "../shared/texts";
import { Capsules, Objectives, Returns } from "./capsules";
import { useCapture } from "./capture";
import { Clauses } from "./clauses";
import { useWriting } from "./companion";
import type { AnswerText, ReminderLight, ReminderSound } from "./contract";
import { Draft, useDraftNews } from "./draft/draft";
import { MayhemDraft, useHeroes } from "./draft/mayhem";
import { Flashes } from "./flash";
import { useGuidance } from "./guidance";
import { LeftEdge } from "./left_edge";
import { useLesson } from "./lesson/use_lesson";
import { lightsAfter } from "./lights";
import { AskOpinion, useTipToJudge } from "./opinion";
import { Opponent } from "./opponent/opponent";
import { OpponentSkills } from "./opponent/skills_panel";
import { Folded, Panel } from "./panel";
import { mendParts, Part } from "./part";
import { PlanPanel, usePlanned } from "./plan/plan_panel";
import { QuestLog, useBrief, useQuests } from "./quests/quest_log";
import { playReminderSound } from "./reminder_sound";
import { Status, useStatus } from "./status";
import { Answer } from "./talk/answer";
import { texts as talkTexts } from "./talk/texts";
import { useTalk } from "./talk/use_talk";
import { useViewed } from "./viewed";

const useLights = () => {
    const [lights, setLights] = useKept<ReminderLight[]>("lights", []);
    useEvent<ReminderLight>("tarn:reminder-light-update", (change) =>
        setLights((now) => lightsAfter(now, withSteadyEnd(change), steadyNow())),
    );
    useLayoutEffect(() => {
        if (!lights.length) return;
        const sweep = setInterval(() => setLights((now) => lightsAfter(now, null, steadyNow())), 500);
        return () => clearInterval(sweep);
    }, [lights.length > 0]);
    return lights;
};

/** Above two lines the letters are smaller. A Chinese one is as wide as two others. */
const isLong = (text: string) => [...text].reduce((width, letter) => width + (letter >= "\u2e80" ? 2 : 1), 0) > 76;

const scenes: Partial<Record<string, "match" | "mayhem">> = { live_minimal: "match", classic_ingame: "mayhem" };

const drafts: Partial<Record<string, "draft" | "mayhem draft">> = { draft_bp: "draft", draft_mayhem: "mayhem draft" };

/** What the player looks at: his match, the draft before it, or something that the overlay has no part in. */
const useScene = () => {
    const [presentation, setPresentation] = useState<string>();
    const [detached, setDetached] = useState<readonly string[]>([]);
    const [hasScoreboard, setHasScoreboard] = useState(false);
    const [inFront, setInFront] = useState(true);
    useEvent<{ presentation?: string; detachedDraftPanels?: string[]; desiredOverlays?: string[] }>("tarn:overlay-runtime-snapshot", (snapshot) => {
        if (!scenes[snapshot.presentation ?? ""]) mendParts();
        setPresentation(snapshot.presentation);
        setDetached(snapshot.detachedDraftPanels ?? []);
        setHasScoreboard(snapshot.desiredOverlays?.includes("overlay-economy") ?? false);
    });
    useEvent<{ foreground?: boolean }>("tarn:coach-voice-health-state", ({ foreground }) => setInFront(foreground !== false));
    const writes = useWriting();
    const inMatch = ((inFront || writes) && scenes[presentation ?? ""]) || null;
    return { scene: drafts[presentation ?? ""] ?? inMatch, detached, hasScoreboard };
};

/** Until the player unfolds the overlay, only lights and times are left of it. */
const useFolded = () => {
    const [folded, setFolded] = useState(false);
    useEvent<{ collapsed?: boolean }>("tarn:overlay-collapse-state", (state) => setFolded(state.collapsed === true));
    useEvent<string>("tarn:shortcut-triggered", (name) => {
        const payload = { collapsed: true };
        if (name === "toggle_collapse") native.invoke("overlay_set_collapse_state", { payload }).catch(reportError);
    });
    return folded;
};

const Talk = (props: { hearing: ReturnType<typeof useTalk>; panel: string; text?: string | null; answer?: AnswerText }) => {
    const { hearing, panel, text, answer } = props;
    const t = useTexts(talkTexts);
    if (hearing)
        return (
            <Panel id="voice-control" class="guidance hearing" role="status">
                {t[hearing]}
            </Panel>
        );
    if (!text) return null;
    if (answer) return <Answer key={panel} panel={panel} {...answer} />;
    return (
        <Panel key={panel} id={panel} class={isLong(text) ? "guidance long" : "guidance"} role="status">
            <Clauses text={text} />
        </Panel>
    );
};

const Lights = ({ status, lights }: { status: ReturnType<typeof useStatus>; lights: ReminderLight[] }) => {
    if (!status && !lights.length) return null;
    return (
        <Panel list id="status-light" class="lights">
            {status && <Status {...status} />}
            {lights.map(({ sourceKey, color, label }) => (
                <li key={sourceKey} data-tone={color}>
                    {label}
                </li>
            ))}
        </Panel>
    );
};

export const Overlay = ({ first }: { first: Locale }) => {
    const locale = useLocale(first);
    const { scene, detached, hasScoreboard } = useScene();
    const draft = useDraftNews();
    const heroes = useHeroes();
    const { text, answer, panel, decision, reminder, reader } = useGuidance();
    useViewed(scene === "match" ? decision : undefined);
    const toJudge = useTipToJudge(scene === "match", decision, text);
    useCapture(scene === "match" ? reminder : undefined, panel);
    useLesson(reader);
    const hearing = useTalk(reader, locale, scene === "match" || scene === "mayhem");
    const status = useStatus();
    const lights = useLights();
    const planned = usePlanned();
    const quests = useQuests();
    const news = useBrief();
    const folded = useFolded();
    useEvent<string>("tarn:shortcut-triggered", (name) => name === "hide_guidance" && reader.dismiss());
    useVoice();
    useEvent("tarn:coach-voice-skip-line", () => voice.interrupt());
    useEvent<ReminderSound>("tarn:coach-reminder-sound", (reminder) => void playReminderSound(reminder).catch(reportError));

    if (scene === "draft")
        return (
            <Part name="draft">
                <Draft {...draft} detached={detached} />
            </Part>
        );
    if (scene === "mayhem draft")
        return (
            <Part name="draft">
                <MayhemDraft {...heroes} />
            </Part>
        );
    if (!scene) return null;
    const talk = (
        <Part name="talk">
            <Talk hearing={hearing} panel={panel} answer={answer} text={scene === "match" || panel === "voice-caption" ? text : undefined} />
        </Part>
    );
    if (scene === "mayhem") return talk; // it has overlays of its own for everything else
    return (
        <Folded.Provider value={folded}>
            {toJudge && !hearing && !text ? (
                <Part name="opinion">
                    <AskOpinion {...toJudge} />
                </Part>
            ) : (
                talk
            )}
            <LeftEdge yields={hasScoreboard}>
                <Part name="lights">
                    <Lights status={status} lights={lights} />
                </Part>
                <Part name="plan">
                    <PlanPanel planned={planned} />
                </Part>
                <Part name="quests">
                    <QuestLog quests={quests} news={news} />
                </Part>
                <Part name="opponent">
                    <Opponent />
                </Part>
            </LeftEdge>
            <div class="right-edge">
                <Part name="objectives">
                    <Objectives />
                </Part>
                <Part name="flashes">
                    <Flashes locale={locale} />
                </Part>
                <Part name="returns">
                    <Returns locale={locale} />
                </Part>
                <Part name="capsules">
                    <Capsules locale={locale} />
                </Part>
                <Part name="skills">
                    <OpponentSkills />
                </Part>
            </div>
        </Folded.Provider>
    );
};
