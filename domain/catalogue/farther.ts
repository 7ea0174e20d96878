import type { ByCategory } from './merchantList';

export const farther: Record<string, ByCategory> = {
  USA: {
    Groceries:
      "Walmart, Target, Whole Foods Market, Trader Joe's, Kroger, Safeway, Publix, Costco, Aldi, H-E-B, Wegmans, Albertsons, Instacart, Sprouts",
    'Coffee & Snacks': "Peet's Coffee, Blue Bottle Coffee, Tim Hortons, Panera Bread, 7-Eleven, Philz Coffee",
    'Eating Out':
      "Chipotle, Taco Bell, Wendy's, Chick-fil-A, Shake Shack, Sweetgreen, Olive Garden, Denny's, Applebee's, In-N-Out Burger, Panda Express, DoorDash, Grubhub, Popeyes, Cheesecake Factory",
    Transport:
      'Lyft, Amtrak, MTA, BART, Greyhound, Chevron, Exxon, Mobil, Sunoco, E-ZPass, ChargePoint, Costco Gas, Kroger Fuel|Kroger Fuel Ctr, Walmart Fuel, Safeway Fuel',
    Shopping:
      "Best Buy, Home Depot, Lowe's, Macy's, Nordstrom, Gap, Old Navy, Barnes & Noble, Staples, Bed Bath & Beyond, Wayfair, Chewy, Marshalls, REI, Kohl's, Dollar Tree",
    'Health & Beauty': 'CVS, Walgreens, Rite Aid, Ulta Beauty, Planet Fitness, Equinox',
    Entertainment: 'AMC Theatres, Regal Cinemas, StubHub, Fandango',
    'Phone & Internet': 'Verizon, AT&T, T-Mobile, Xfinity|Comcast, Spectrum, Mint Mobile',
    Subscription: 'Hulu, HBO Max, Peacock, Paramount+, The New York Times, The Wall Street Journal, SiriusXM',
    Insurance: 'GEICO, State Farm, Progressive, Allstate',
    Travel: 'Delta Air Lines, United Airlines, American Airlines, Southwest Airlines, JetBlue, Enterprise',
  },
  Canada: {
    Groceries: 'Loblaws, Metro, Sobeys, No Frills, Costco, Save-On-Foods',
    'Coffee & Snacks': 'Tim Hortons, Second Cup',
    Shopping: "Canadian Tire, Hudson's Bay, Indigo, Shoppers Drug Mart, LCBO",
    Transport: 'TTC, VIA Rail, Petro-Canada',
    'Phone & Internet': 'Rogers, Bell, Telus',
    Travel: 'Air Canada, WestJet',
  },
  Australia: {
    Groceries: 'Woolworths, Coles, Aldi, IGA, Harris Farm',
    Shopping: 'Bunnings, Kmart, Target, JB Hi-Fi, Myer, David Jones, Officeworks, Chemist Warehouse',
    Transport: 'Opal, Myki, Ampol, 7-Eleven',
    'Phone & Internet': 'Telstra, Optus, Vodafone',
    'Eating Out': "Menulog, Guzman y Gomez, Hungry Jack's",
    Travel: 'Qantas, Virgin Australia, Jetstar',
  },
  'New Zealand': {
    Groceries: "Countdown, New World, Pak'nSave, Four Square",
    Shopping: 'The Warehouse, Mitre 10, Farmers, Whitcoulls',
    Transport: 'AT HOP, Z Energy',
    Travel: 'Air New Zealand',
  },
  Japan: {
    Groceries: 'Aeon, Seiyu, Life, Ito-Yokado',
    'Coffee & Snacks': '7-Eleven, FamilyMart, Lawson, Doutor',
    'Eating Out': 'Sukiya, Yoshinoya, Matsuya, Saizeriya, MOS Burger, Ichiran',
    Transport: 'Suica, PASMO, JR East',
    Shopping: 'Yodobashi Camera, Bic Camera, Don Quijote, Daiso, Nitori, Rakuten',
    Travel: 'ANA, Japan Airlines',
  },
  Singapore: {
    Groceries: 'FairPrice, Cold Storage, Sheng Siong, Giant',
    'Eating Out': 'Toast Box, Ya Kun Kaya Toast, foodpanda',
    Transport: 'Grab, SimplyGo, ComfortDelGro',
    Shopping: 'Shopee, Lazada, Popular',
    Travel: 'Singapore Airlines, Scoot',
  },
  India: {
    Groceries: 'BigBasket, DMart, Reliance Fresh, Blinkit, Zepto',
    'Eating Out': "Swiggy, Zomato, Haldiram's",
    Transport: 'Ola, IRCTC, Indian Oil',
    Shopping: 'Flipkart, Myntra, Croma, Tata CLiQ',
    'Phone & Internet': 'Jio, Airtel',
    Travel: 'IndiGo, MakeMyTrip, Air India',
  },
  'United Arab Emirates': {
    Groceries: 'Carrefour, Lulu Hypermarket, Spinneys, Waitrose',
    Transport: 'Careem, Nol, ENOC, ADNOC',
    'Eating Out': 'Talabat',
    Shopping: 'Noon, Sharaf DG',
    'Phone & Internet': 'Etisalat, du',
  },
};
