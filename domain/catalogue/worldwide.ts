import type { ByCategory } from './merchantList';

/** Known in every region. */
export const worldwide: ByCategory = {
  Subscription:
    'Netflix, Spotify, Disney+, Amazon Prime|Prime Video, YouTube Premium, Apple Music, iCloud+, Google One, Dropbox, Microsoft 365, Adobe, Audible, Notion, GitHub, LinkedIn Premium, Duolingo, Strava, Headspace, Patreon, PlayStation Plus, Xbox Game Pass, Nintendo Switch Online',
  Shopping:
    "Amazon|AMZN Mktp|AMZNMktplace, eBay, Etsy, IKEA, H&M, Zara, Uniqlo, Levi's, Nike, Adidas, Apple, Samsung, AliExpress, Temu, Shein, Vinted, Decathlon, LEGO, Muji",
  'Eating Out': "McDonald's|Maccies, Burger King, KFC, Subway, Pizza Hut, Domino's, Five Guys, Hard Rock Cafe, Uber Eats",
  'Coffee & Snacks': 'Starbucks, Dunkin, Krispy Kreme',
  Entertainment: 'Steam, PlayStation Store, Nintendo eShop, Ticketmaster, Eventbrite, Google Play, App Store',
  Transport: 'Uber, Shell, BP, Esso, Lime, Tesla Supercharger',
  Travel:
    'Airbnb, Booking.com, Expedia, Hotels.com, Skyscanner, Hilton, Marriott, Holiday Inn, Ibis, Lufthansa, Emirates, Qatar Airways, Hertz, Avis, Europcar, GetYourGuide',
  'Health & Beauty': 'Sephora, Lush, The Body Shop, Rituals, Specsavers',
};
