/** Customers of the sample company. */
export const COMPANIES = [
  'Najd Retail',
  'Hijaz Trading',
  'Red Sea Logistics',
  'Al Waha Markets',
  'Tuwaiq Technology',
  'Jeddah Gate Hotels',
  'Sarawat Foods',
  'Dhahran Medical Centre',
  'Rimal Real Estate',
  'Qamar Pharmacies',
  'Al Noor Clinics',
  'Gulf Pearl Restaurants',
  'Diriyah Hospitality',
  'Sahara Transport',
  'Yanbu Industrial Supplies',
  'Asir Mountain Resorts',
  'Durrah Insurance',
  'Al Fajr Electronics',
  'Palm Valley Farms',
  'Khuzama Fashion',
  'Rawabi Construction',
  'Bayan Education',
  'Oasis Coffee Roasters',
  'Tabuk Fresh Produce',
  'Falcon Express',
  'Al Majd Finance',
  'Hail Agriculture',
  'Marjan Software',
  'Wadi Energy Services',
  'Lulwa Jewellery',
] as const;

/**
 * A read-only tuple whose entries are literal types, so the compiler knows that the list isn't
 * empty and rejects a misspelled name compared with it.
 */
export const REPS = [
  'Sara Al-Otaibi',
  'Khalid Al-Mutairi',
  'Huda Al-Zahrani',
  'Yousef Al-Ghamdi',
] as const;

/**
 * The agent of every support ticket is drawn from these. Adding or removing a name shifts how the
 * tickets spread over the team, and needs no other change here.
 */
export const SUPPORT_AGENTS = [
  'Reem Al-Shehri',
  'Majed Al-Anazi',
  'Noura Al-Subaie',
  'Tariq Al-Juhani',
  'Amal Al-Rashid',
] as const;
