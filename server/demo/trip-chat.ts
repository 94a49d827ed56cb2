import type { DemoChat } from './demo-chat'

const PLAN = `| Day | Morning | Afternoon |
| --- | --- | --- |
| Friday | Baixa and the riverside, all flat | The lift up to Chiado, coffee at the top |
| Saturday | Belém: the monastery, then warm custard tarts | A long lunch, then the river from a bench |
| Sunday | The Gulbenkian garden and museum | The cable car along the water at Parque das Nações |`

export const tripChat: DemoChat = {
  title: 'Three days in Lisbon with my parents',
  hoursAgo: 3,
  files: {
    'lisbon/plan.md': `# Lisbon, three days

${PLAN}

## Good to know

- Take a taxi up to the viewpoints and walk down.
- Tram 28 is charming and packed; go before nine or not at all.
- Monastery tickets are cheaper online, and you skip the longer line.
- Dinner starts late. Book for half past seven and you get the quiet hour.
`,
  },
  messages: [
    {
      role: 'user',
      content:
        'My parents are both around 70 and we have three days in Lisbon in May. They love food and views, but not stairs. Can you plan it?',
    },
    {
      role: 'assistant',
      asked: {
        questions: [
          {
            id: 'pace',
            prompt: 'How full should a day be?',
            allowMultiple: false,
            allowOther: false,
            options: [
              { id: 'one', label: 'One thing a day', description: 'With a very long lunch' },
              { id: 'two', label: 'Two things a day', description: 'With a rest in between' },
            ],
          },
          {
            id: 'area',
            prompt: 'Where do you stay?',
            allowMultiple: false,
            allowOther: true,
            options: [
              { id: 'baixa', label: 'Baixa', description: 'Flat and central' },
              { id: 'alfama', label: 'Alfama', description: 'Lovely, and steep' },
            ],
          },
        ],
        answers: [
          { questionId: 'pace', selectedOptionIds: ['two'] },
          { questionId: 'area', selectedOptionIds: ['baixa'] },
        ],
      },
      tools: [
        {
          toolName: 'workspace.write',
          arguments: '{"path":"lisbon/plan.md"}',
          summary: '/workspace/lisbon/plan.md',
          durationMs: 41,
        },
      ],
      content: `Baixa is a good choice: most of what you need is on the flat. Here is a plan with **two things a day** and a rest between them.

${PLAN}

The whole plan, with tips for tickets and taxis, is in [plan.md](artifact:/workspace/lisbon/plan.md).`,
      reaction: '❤️',
    },
    { role: 'user', content: 'Lovely! What if it rains on Saturday?' },
    {
      role: 'assistant',
      content: `Swap Saturday and Sunday: the Gulbenkian is dry, and its café is worth an hour on its own.

If it rains on both days, the **tile museum** is the best backup. It is in an old convent, has a lift, and a taxi from Baixa takes ten minutes.`,
    },
  ],
}
