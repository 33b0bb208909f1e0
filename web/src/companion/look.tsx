import { useLayoutEffect, useState } from "preact/hooks";
import { type Look, lookEvent, lookWantedEvent } from "../shared/companion_look";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { Figure } from "./figure";

/** The picture that is to be seen, once it is loaded; until then the one before. None while the figure looks like itself. */
export const usePicture = (posture: string) => {
    const [look, setLook] = useState<Look>({});
    const [loaded, setLoaded] = useState<string>();
    useEvent<Look>(lookEvent, setLook);
    useLayoutEffect(() => void native.emit(lookWantedEvent, [null]).catch(reportError), []);

    const wanted = look[posture] ?? look.idle;
    useLayoutEffect(() => {
        if (!wanted) return setLoaded(undefined);
        const picture = new Image();
        picture.onload = () => setLoaded(wanted);
        picture.onerror = () => setLoaded(undefined); // damaged
        picture.crossOrigin = "anonymous";
        picture.src = wanted;
        return () => (picture.onload = picture.onerror = null);
    }, [wanted]);
    return loaded;
};

interface Worn {
    picture?: string;
    /** It can be seen from now on. */
    drawn?: (picture: string) => void;
}

/** Strangers draw these pictures: only as an image can't they run anything. Its outline may be read (see `isPainted`). */
export const DressedFigure = ({ picture, drawn, ...own }: Worn & Parameters<typeof Figure>[0]) =>
    picture ? (
        <img class="look" crossOrigin="anonymous" src={picture} alt="" draggable={false} onLoad={() => drawn?.(picture)} />
    ) : (
        <Figure {...own} />
    );
