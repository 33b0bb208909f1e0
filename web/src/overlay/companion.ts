import { useMemo, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { voiceControl } from "../shared/speaker";

const gameReturnsWithinMs = 2000;

// The companion's text box may not ask for the key itself.
const tellTalkKey = async () => {
    const { combo } = await voiceControl<{ combo: string }>("ptt_key", {});
    await native.emit("tarn:companion-talk-key", [combo]);
};

/** Whether the player writes to the companion. He still looks at his match, though the game doesn't have the keyboard. */
export const useWriting = () => {
    const [writes, setWrites] = useState(false);
    const end = useMemo((): { timer?: ReturnType<typeof setTimeout> } => ({}), []);
    useEvent<boolean>("tarn:companion-writing", (now) => {
        clearTimeout(end.timer);
        if (now) setWrites(true);
        else end.timer = setTimeout(() => setWrites(false), gameReturnsWithinMs);
        void tellTalkKey().catch(reportError);
    });
    return writes;
};
