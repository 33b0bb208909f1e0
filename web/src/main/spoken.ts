import { useDraftSummary } from "./draft_summary";
import { usePhaseNotices } from "./phase_notices";

/** What the main window says aloud. Nothing of it can be seen, so the window's first picture doesn't wait for it. */
export default () => {
    usePhaseNotices();
    useDraftSummary();
    return null;
};
