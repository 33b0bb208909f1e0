import { useEnd, useEvent, useKept } from "../shared/hooks";
import { currentLocale, useTexts } from "../shared/texts";
import { type Guidance, type StatusLight, statusAfter } from "./contract";
import { texts } from "./texts";

/** The status that is on now. */
export const useStatus = () => {
    const [light, setLight] = useKept<StatusLight | null>("status", null);
    useEvent<[Guidance]>("tarn:live-guidance-update", ([card]) => setLight((now) => statusAfter(now, card, Date.now())));
    useEnd(light?.until, () => setLight(null));
    return light;
};

export const Status = ({ tone, label, short }: StatusLight) => {
    const inWords = useTexts(texts).status[tone];
    const own = currentLocale() === "zh-CN" && label;
    return (
        <li data-tone={tone}>
            {own || inWords}
            {own && short && <small>{short}</small>}
        </li>
    );
};
