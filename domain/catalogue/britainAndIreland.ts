import type { ByCategory } from './merchantList';

export const britainAndIreland: Record<string, ByCategory> = {
  'United Kingdom': {
    Groceries:
      "Tesco|Tesco Express, Sainsbury's|Sainsbury's S/Mkts, Asda, Morrisons, Waitrose|Waitrose & Partners, Aldi, Lidl, Co-op|Co-op Group|Cooperative Food, M&S Food|Marks & Spencer Food, Iceland Foods|Iceland, Ocado, Whole Foods Market|Whole Foods, Budgens, Spar, Planet Organic, Farmfoods, Booths",
    'Coffee & Snacks':
      "Pret A Manger|Pret, Costa Coffee|Costa, Caffè Nero|Nero, Greggs, Gail's, Black Sheep Coffee, Leon, Paul, Joe & The Juice, Ole & Steen, Esquires, Coffee#1, WHSmith, Bird & Blend",
    'Eating Out':
      "Nando's, Wagamama, Dishoom, PizzaExpress|Pizza Express, Franco Manca, Zizzi, Prezzo, Ask Italian, Itsu, Wasabi, Yo! Sushi|YO Sushi, Bill's, Côte|Côte Brasserie, Honest Burgers, Byron, Gourmet Burger Kitchen, Wetherspoon|JD Wetherspoon|Wetherspoons|Spoons, Harvester, Toby Carvery, Papa Johns, Deliveroo, Just Eat, Tortilla, Wingstop, Pho, Rosa's Thai, Flat Iron, Hawksmoor",
    Transport:
      "Transport for London|TfL, Trainline, LNER, GWR|Great Western Railway, Avanti West Coast, Southeastern, Southern, ScotRail, Northern, CrossCountry, Greater Anglia, TransPennine Express, National Express, Megabus, Stagecoach, First Bus, Arriva, Bolt, FreeNow, Santander Cycles, Zipcar, RingGo, JustPark, PayByPhone, NCP, Texaco, Jet, Gulf, Dott, Tesco Petrol|Tesco PFS|Tesco Pay at Pump, Sainsbury's Petrol|Sainsbury's PFS, Asda Petrol|Asda PFS|Asda F/Stn, Morrisons Petrol|Morrisons PFS, Waitrose Petrol, Co-op Petrol",
    Shopping:
      "John Lewis, Marks & Spencer|M&S, Argos, Boots, Next, Primark, TK Maxx, ASOS, River Island, New Look, JD Sports, Sports Direct, Currys, Carpetright, Card Factory, B&Q, Wickes, Homebase, Screwfix, Dunelm, The Range, Wilko, B&M, Poundland, Home Bargains, Waterstones, Foyles, Blackwell's, Paperchase, Hobbycraft, Flying Tiger, Selfridges, Harrods, Liberty, Fortnum & Mason, Clarks, Schuh, Monsoon, Ted Baker, Superdry, Halfords, Pets at Home, Smyths Toys, Hamleys, The Entertainer, Moonpig, Habitat, Made.com, Oliver Bonas, Seasalt",
    'Health & Beauty':
      'Superdrug, Holland & Barrett, Vision Express, Bupa, LloydsPharmacy, Toni & Guy, The Gym Group, PureGym|Pure Gym, David Lloyd, Nuffield Health, Better, Treatwell',
    Entertainment:
      'Odeon, Cineworld, Vue, Curzon, Picturehouse, Everyman, National Theatre, Tate, Royal Albert Hall, Dice, See Tickets, Alton Towers, English Heritage, National Trust, Hollywood Bowl, Game, HMV',
    Utilities:
      'Octopus Energy|Octopus, British Gas, EDF Energy|EDF, E.ON Next|EON, OVO Energy|OVO, ScottishPower|Scottish Power, SSE, Bulb, Utilita, Thames Water, Severn Trent, Anglian Water, Yorkshire Water, United Utilities, Southern Water, South West Water, Wessex Water',
    'Phone & Internet':
      'EE, O2, Vodafone, Three, Giffgaff|giff gaff, Virgin Media|Virgin Media Pymts, BT|BT Group, Sky, TalkTalk, Plusnet, Hyperoptic, Community Fibre, Voxi, Lebara, Smarty, Tesco Mobile, iD Mobile',
    Insurance:
      'Admiral, Aviva, Direct Line, Churchill, Hastings Direct, LV=|Liverpool Victoria, More Than, Petplan, Vitality, AXA, The AA, RAC, Saga',
    Subscription:
      'NOW|Now TV, BritBox, The Guardian, The Times, The Telegraph, Financial Times, The Economist, HelloFresh, Gousto, Mindful Chef, Abel & Cole, Riverford, TV Licensing|TV Licence',
    Travel:
      'British Airways, easyJet, Ryanair, Jet2, TUI, Virgin Atlantic, Eurostar, Premier Inn, Travelodge, Center Parcs, P&O Ferries, Heathrow Express, Gatwick Express, Stansted Express, On the Beach, Loveholidays',
    Repairs: 'Kwik Fit, Timpson, HomeServe, National Tyres, ATS Euromaster, Checkatrade',
    'Council Tax':
      'Lambeth Council, Southwark Council, Hackney Council, Camden Council, Manchester City Council, Birmingham City Council, Leeds City Council, Bristol City Council, Glasgow City Council, City of Edinburgh Council',
  },
  Ireland: {
    Groceries: 'Tesco, Dunnes Stores|Dunnes, SuperValu, Aldi, Lidl, Centra, Spar, Marks & Spencer Food',
    'Coffee & Snacks': "Insomnia Coffee|Insomnia, Butlers Chocolate Café, Costa Coffee|Costa, Bewley's, Pret A Manger|Pret",
    'Eating Out': "Supermac's, Nando's, Milano, Eddie Rocket's, Deliveroo, Just Eat",
    Transport: 'Leap Card, Irish Rail|Iarnród Éireann, Dublin Bus, Bus Éireann, Free Now, Applegreen, Circle K, Maxol',
    Shopping: 'Penneys, Brown Thomas, Arnotts, Easons, Harvey Norman, Woodies, Smyths Toys, Boots, Argos',
    Utilities: 'Electric Ireland, Bord Gáis Energy, SSE Airtricity, Energia',
    'Phone & Internet': 'Eir, Three, Vodafone, Virgin Media, Sky',
    Travel: 'Aer Lingus, Ryanair, Irish Ferries',
  },
};
