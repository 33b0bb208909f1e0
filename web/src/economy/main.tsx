import { render } from "preact";
import { useState } from "preact/hooks";
import { firstLocale, useEvent, useLocale } from "../shared/hooks";
import { followPageSize } from "../shared/page_size";
import type { Locale } from "../shared/texts";
import { showOnly } from "../shared/visible_areas";
import { type Economy, EconomyPanel } from "./economy";

const Page = ({ first }: { first: Locale }) => {
    useLocale(first);
    const [economy, setEconomy] = useState<Economy | null>(null);
    useEvent<Economy>("tarn:economy-data", (now) => setEconomy(now));
    return economy?.pricePatchVerified && <EconomyPanel economy={economy} />;
};

followPageSize();
render(<Page first={await firstLocale()} />, document.body);
showOnly(".economy");
