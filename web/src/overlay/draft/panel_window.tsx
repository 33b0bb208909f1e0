import { render } from "preact";
import { firstLocale, useLocale } from "../../shared/hooks";
import { source, useSource } from "../../shared/source";
import type { Locale } from "../../shared/texts";
import { PanelFrame, type PanelName, type PanelView } from "./panel_frame";
import { Question } from "./question";
import { Team } from "./team";
import { Told } from "./told";

const view = source<PanelView | null>({
    ask: "overlay_draft_panel_state",
    args: { request: { kind: "read" } },
    event: "tarn:overlay-draft-panel-view",
    brings: "value",
});

const QuestionPanel = () => <Question asked={useSource(view).value?.content.challenge} />;
const ToldPanel = ({ panel }: { panel: "draft_bp" | "draft_summary" }) => <Told panel={panel} content={useSource(view).value?.content} />;

// Nobody is looked up for a window that isn't there. The program hides it whenever the client isn't in front.
const snapshot = source<{ visibleOverlays?: string[] }>({ ask: "overlay_get_runtime_snapshot", event: "tarn:overlay-runtime-snapshot", brings: "value" });
const TeamPanel = () => (useSource(snapshot, ({ visibleOverlays = [] }) => visibleOverlays.includes("overlay-draft-team")).value ? <Team /> : null);

const Window = ({ panel, first }: { panel: PanelName; first: Locale }) => {
    useLocale(first);
    const content = panel === "draft_team" ? <TeamPanel /> : panel === "draft_challenge" ? <QuestionPanel /> : <ToldPanel panel={panel} />;
    return <PanelFrame panel={panel}>{content}</PanelFrame>;
};

export const showPanel = async (panel: PanelName) => render(<Window panel={panel} first={await firstLocale()} />, document.body);
