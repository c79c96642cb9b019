const ADDRESS = /(https?:\/\/[^\s<]+)/;

/** Text in which web addresses can be clicked. */
export const LinkedText = ({ text }: { text: string }) => (
  <>
    {text.split(ADDRESS).map((part, i) =>
      ADDRESS.test(part) ? (
        <a key={i} href={part} target="_blank" rel="noopener noreferrer">
          {part}
        </a>
      ) : (
        part
      ),
    )}
  </>
);
