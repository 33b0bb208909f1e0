import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { useTexts } from "../texts";
import { Button } from "./button";
import * as texts from "./texts";

/** A link for another device: to copy, or to scan with its camera. */
export const LinkToShare = ({ url }: { url: string }) => {
    const t = useTexts(texts);
    const field = useRef<HTMLInputElement>(null);
    const [copied, setCopied] = useState<boolean>();
    const [dots, setDots] = useState<boolean[][]>([]);
    useLayoutEffect(() => {
        setCopied(undefined);
        let wanted = true;
        void import("uqr").then(({ encode }) => wanted && setDots(encode(url, { border: 0 }).data));
        return () => void (wanted = false);
    }, [url]);

    const copy = () => {
        field.current!.select();
        setCopied(document.execCommand("copy")); // the newer way asks for a permission that the program's pages lack
    };
    const path = dots.flatMap((row, y) => row.map((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : ""))).join("");
    return (
        <div class="link-to-share">
            <svg viewBox={`-2 -2 ${dots.length + 4} ${dots.length + 4}`} role="img" aria-label={t.qrCode}>
                <path d={path} />
            </svg>
            <div>
                <p>{t.qrCode}</p>
                <input ref={field} readOnly value={url} />
                <Button do={copy}>{copied ? t.copied : t.copy}</Button>
                {copied === false && <small class="failed">{t.copyFailed}</small>}
            </div>
        </div>
    );
};
