import type { ComponentChildren } from 'preact';
import { useErrorBoundary } from 'preact/hooks';
import { Button } from './button';
import { EmptyState } from './layout';

/** A screen that fails shows a message in its place, and the others keep working. */
export function ErrorBoundary({ children }: { children: ComponentChildren }) {
  const [error, retry] = useErrorBoundary((cause) => console.error('A screen could not be drawn:', cause));
  if (!error) return <>{children}</>;
  return (
    <EmptyState role="alert" action={<Button onClick={retry}>다시 시도</Button>}>
      이 화면을 표시하지 못했습니다. 입력한 자료는 그대로 있으며, 다른 화면은 계속 쓸 수 있습니다.
    </EmptyState>
  );
}
