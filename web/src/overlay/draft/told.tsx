import { roles } from "../../shared/champion_pool";
import { useTexts } from "../../shared/texts";
import { reportInDraft } from "./draft_over";
import { askPanel, type PanelView } from "./panel_frame";
import { Choice, Lineup, Picks, Status } from "./sections";
import * as texts from "./texts";

/** A part of what the main overlay shows. */
export const Told = ({ panel, content }: { panel: "draft_bp" | "draft_summary"; content?: PanelView["content"] }) => {
    const t = useTexts(texts);
    const news = content?.normalizedAlgo;
    const browse = (role: string) => void askPanel("browseRole", { role }).catch(reportInDraft);
    return (
        <>
            {content?.bp && <Choice label={t.role} value={content.bp.role} names={t.roles} options={roles} choose={browse} />}
            {news?.state !== "ready" ? <Status state={news?.state ?? "nothing"} /> : panel === "draft_bp" ? <Picks news={news} /> : <Lineup news={news} />}
        </>
    );
};
