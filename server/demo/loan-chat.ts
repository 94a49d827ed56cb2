import type { DemoChat } from './demo-chat'

const calculation = (expression: string, result: string) => ({
  toolName: 'math.calculate',
  arguments: JSON.stringify({ expression }),
  summary: `${expression} = ${result}`,
  durationMs: 2,
})

export const loanChat: DemoChat = {
  title: 'Pay off part of the loan early?',
  hoursAgo: 27,
  messages: [
    {
      role: 'user',
      content:
        'I owe 12,000 at 4.8% a year, with 36 months to go. I could pay back 3,000 now. Is it worth it?',
    },
    {
      role: 'assistant',
      tools: [
        calculation('12000 * 0.004 * 1.004^36 / (1.004^36 - 1)', '358.574209726'),
        calculation('-ln(1 - 0.004 * 9000 / 358.57) / ln(1.004)', '26.5037996816'),
      ],
      content: `Yes: you save about **405 in interest** and are done **nine months earlier**.

Your monthly rate is $r = 0.048 / 12 = 0.004$, so the payment is

$$
M = 12\\,000 \\cdot \\frac{r(1+r)^{36}}{(1+r)^{36} - 1} \\approx 358.57
$$

| | As it is | With 3,000 now |
| --- | ---: | ---: |
| Payments left | 36 | 27 |
| Interest | 908.67 | 503.64 |
| **Saved** | | **405.03** |

Two things to check first:

1. Does the bank charge a fee for early payment? Above 405 it isn't worth it.
2. Keep two or three months of expenses aside. Savings that earn less than 4.8% are better spent on the loan, but not the last of them.`,
    },
  ],
}
