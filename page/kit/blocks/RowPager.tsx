import { Button } from '@fluentui/react-components';
import { useState } from 'react';

const PAGE_SIZE = 50;

interface RowPagerProps {
  /** From 0. */
  page: number;
  onPage(page: number): void;
  total: number;
  size?: number;
}

/** Leads through a long table; nothing where it fits on one page. */
export function RowPager({ page, onPage, total, size = PAGE_SIZE }: RowPagerProps) {
  if (total <= size) return null;
  const first = page * size;
  return (
    <div style={{ display: 'flex', alignItems: 'center', gap: 8 }}>
      Rows {first + 1}–{Math.min(total, first + size)} of {total}
      <Button size="small" disabled={!page} onClick={() => onPage(page - 1)}>
        Previous {size}
      </Button>
      <Button size="small" disabled={first + size >= total} onClick={() => onPage(page + 1)}>
        Next {size}
      </Button>
    </div>
  );
}

/** The rows of the page that is shown, and what its pager needs. */
export function usePagedRows<Row>(rows: readonly Row[], size = PAGE_SIZE) {
  const [chosen, setChosen] = useState(0);
  // The table may have become shorter.
  const page = Math.min(chosen, Math.max(0, Math.ceil(rows.length / size) - 1));
  const pager: RowPagerProps = { page, onPage: setChosen, total: rows.length, size };
  return { shown: rows.slice(page * size, (page + 1) * size), pager };
}
