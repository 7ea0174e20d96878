import type { Guide } from '../guide';

export const graphs: Guide = {
  id: 'transactionGraphsParent',
  title: 'Graphs',
  text: `
    <p>Four graphs, or charts, show how your money moves: month by month, in your reserve, and from day to day.</p>
    <h2>Use a graph</h2>
    <p>Choose it above the drawing. Point at it for exact figures, and click a name in its legend to hide or show that line.</p>`,
  topics: [
    {
      id: 'cashflow',
      title: 'Cashflow',
      text: `
        <p>Cashflow sets each month’s income beside its spending, and shows what was left of it.</p>
        <h2>The figures above</h2>
        <ul>
          <li><strong>Net Position</strong> is what was left in all.</li>
          <li><strong>Coverage</strong> tells how far your income paid for your spending: above 100 % something was left.</li>
          <li><strong>3m Direction</strong> shows the trend: it compares the last three months with the three before.</li>
          <li><strong>Strongest Month</strong> and <strong>Pressure Point</strong> name the best and the hardest month.</li>
        </ul>
        <h2>Include DPA</h2>
        <p>Tick it to see payments that are spread over several months in the months they are spread over. Without the tick they count whole when you bought something.</p>`,
    },
    {
      id: 'page-ffd37abb-f33d-4cc2-8e45-b8c28fa28615',
      title: 'Rava Devi Graph',
      text: `
        <p>This graph follows your reserve, Rava Devi, over time: how much it held, and how it grew or shrank.</p>
        <h2>Why the overview shows more</h2>
        <p>The figure in the <a href="#docs/restEasyReserve">overview</a> counts your sinking funds as well. This balance doesn’t.</p>`,
    },
    {
      id: 'gaussianGraph',
      title: 'Gaussian',
      text: `
        <p>This graph shows how much your spending differs from day to day. A narrow curve is a steady month, a wide one a month of ups and downs.</p>
        <h2>The figures above</h2>
        <p>They name a typical day, your most stable and most volatile month, and the day on which you spent most.</p>`,
    },
    {
      id: 'heatmapGraph',
      title: 'Heatmap',
      text: `
        <p>The heatmap has a square for every day. The stronger its colour, the more you spent.</p>
        <h2>See a day’s payments</h2>
        <p>Click a day, and the ledger shows its payments. Hold <kbd>Ctrl</kbd> to add more days.</p>`,
    },
  ],
};
