import type { CDPSession } from 'playwright-core';

type Mark = { name: string; tts: number; ph: string };

/**
 * What the page's own thread worked between each pair of `performance.mark('paint')` and `('painted')`, in ms. Other
 * programs on the machine make a picture late, but don't count here.
 */
export async function threadTimes(session: CDPSession, run: () => Promise<unknown>): Promise<number[]> {
  const marks: Mark[] = [];
  session.on('Tracing.dataCollected', ({ value }) => marks.push(...(value as unknown as Mark[])));
  const traceConfig = { includedCategories: ['blink.user_timing'] };
  await session.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig });
  await run();
  const complete = new Promise((resolve) => session.once('Tracing.tracingComplete', resolve));
  await session.send('Tracing.end');
  await complete;
  const timesOf = (name: string) => marks.filter((mark) => mark.name === name && mark.tts).map(({ tts }) => tts);
  const starts = timesOf('paint');
  return timesOf('painted').map((end, i) => (end - starts[i]!) / 1000);
}
