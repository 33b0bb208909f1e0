import { useLayoutEffect, useState } from "preact/hooks";
import { pictureAddress, type PictureOf } from "../pictures";

/** Round for players, square for the rest. Its size is fixed from the start; the first letter stands in for it. */
export const Picture = ({ of, id, name, size = 40 }: { of: PictureOf; id: string | number; name: string; size?: 24 | 28 | 32 | 40 | 64 }) => {
    const [url, setUrl] = useState<string>();
    const [there, setThere] = useState(false);
    useLayoutEffect(() => {
        let wanted = true;
        setThere(false);
        setUrl(undefined);
        void pictureAddress(of, id).then((found) => wanted && setUrl(found));
        return () => void (wanted = false);
    }, [of, id]);
    const [letter = ""] = name.trim();
    return (
        <span class={`picture ${of === "player" ? "round" : ""} of-${size}`} role="img" aria-label={name} title={of === "item" || of === "rune" || of === "spell" ? name : undefined}>
            {!there && letter.toUpperCase()}
            {url && <img src={url} alt="" draggable={false} hidden={!there} onLoad={() => setThere(true)} onError={() => setUrl(undefined)} />}
        </span>
    );
};
