import type { ComponentChildren } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";
import { call } from "../../shared/call";
import { useEvent } from "../../shared/hooks";
import { useTexts } from "../../shared/texts";
import type { TrainingQuestion } from "../../shared/training";
import type { News } from "./advice";
import { reportInDraft } from "./draft_over";
import * as texts from "./texts";

const toggles = {
    draft_bp: "draftBpStandalone",
    draft_summary: "draftSummaryStandalone",
    draft_challenge: "draftChallengeStandalone",
    draft_team: "draftTeamStandalone",
};
export type PanelName = keyof typeof toggles;

/** What the main overlay tells a panel. */
export interface PanelView {
    sessionKey: string;
    isLightTheme: boolean;
    content: { normalizedAlgo?: News | null; bp?: { role: string } | null; challenge?: TrainingQuestion | null };
}

export const askPanel = <T,>(kind: string, more: object = {}) => call<T>("overlay_draft_panel_state", { request: { kind, ...more } });

/** A part of the draft in a window of its own. Dropped on the main overlay, it is there again. */
export const PanelFrame = ({ panel, children }: { panel: PanelName; children: ComponentChildren }) => {
    const t = useTexts(texts);
    const [pinned, setPinned] = useState(true);
    const [overMain, setOverMain] = useState(false);
    useEvent<boolean>("tarn:overlay-draft-panel-dock-hint", (over) => setOverMain(over));
    const take = (answer: Promise<{ pinned: boolean }>) => void answer.then((now) => setPinned(now.pinned)).catch(reportInDraft);
    useLayoutEffect(() => take(askPanel("readPin")), []);
    const drag = ({ button, target }: PointerEvent) => {
        if (button === 0 && !(target as Element).closest("button, select")) call("overlay_begin_rift_pregame_drag", { panel }).catch(reportInDraft);
    };
    return (
        <main class={overMain ? "draft over-main" : "draft"}>
            <header onPointerDown={drag}>
                <b>{t.panels[panel]}</b>
                <button type="button" aria-pressed={pinned} onClick={() => take(askPanel("setPin", { pinned: !pinned }))}>
                    {t.pin}
                </button>
                <button type="button" onClick={() => void call("overlay_set_toggle", { id: toggles[panel], enabled: false }).catch(reportInDraft)}>
                    {t.dock}
                </button>
            </header>
            {children}
        </main>
    );
};
