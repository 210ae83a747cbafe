/** The engineers of the sample data, in the order in which they are shown. */
export const DEMO_TEAM = [
  {
    name: 'Omar Al-Harbi',
    role: 'Backend Engineer',
    email: 'omar.alharbi@orvane.example',
    color: '#10b981',
    capacityHours: 32,
    joinedOn: '2023-02-12',
  },
  {
    name: 'Lina Al-Qahtani',
    role: 'Frontend Engineer',
    email: 'lina.alqahtani@orvane.example',
    color: '#6366f1',
    capacityHours: 32,
    joinedOn: '2023-09-03',
  },
  {
    name: 'Faisal Al-Dosari',
    role: 'Full-stack Engineer',
    email: 'faisal.aldosari@orvane.example',
    color: '#f59e0b',
    capacityHours: 30,
    joinedOn: '2024-05-19',
  },
] as const;
