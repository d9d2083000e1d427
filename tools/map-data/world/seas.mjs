/**
 * Names of the sea, which no package has: latitude, longitude and name, by class. The order is that of their importance.
 */
const lists = {
  ocean: `
    -25 78 Indian Ocean
    84 -170 Arctic Ocean
    -61 -120 Southern Ocean
    -61 30 Southern Ocean
    30 -165 North Pacific Ocean
    -32 -120 South Pacific Ocean
    42 -35 North Atlantic Ocean
    -25 -15 South Atlantic Ocean`,
  sea: `
    35.2 18.5 Mediterranean Sea
    15 -74 Caribbean Sea
    13.5 114 South China Sea
    57.5 -177 Bering Sea
    53.5 149.5 Sea of Okhotsk
    29.5 125 East China Sea
    40.2 134.8 Sea of Japan
    43.4 34.2 Black Sea
    58 19.8 Baltic Sea
    56.3 3.2 North Sea
    21 38 Red Sea
    15 64 Arabian Sea
    68.5 1 Norwegian Sea
    75 38 Barents Sea
    77 -3 Greenland Sea
    58 -51 Labrador Sea
    -38 160 Tasman Sea
    -18 157 Coral Sea
    18 132 Philippine Sea
    -73 -45 Weddell Sea
    -75 -175 Ross Sea
    73 -140 Beaufort Sea
    69 -171 Chukchi Sea
    73 164 East Siberian Sea
    76 125 Laptev Sea
    77 77 Kara Sea
    27.8 -65 Sargasso Sea
    36 123 Yellow Sea
    41.8 51 Caspian Sea
    43 15 Adriatic Sea
    38.6 25 Aegean Sea
    38 18.8 Ionian Sea
    39.8 12 Tyrrhenian Sea
    43.5 9 Ligurian Sea
    40.6 1.9 Balearic Sea
    36.2 -3.2 Alboran Sea
    34 29 Levantine Sea
    35.9 25.1 Sea of Crete
    40.75 28.2 Sea of Marmara
    46 36.6 Sea of Azov
    65.6 37 White Sea
    53.6 -5.2 Irish Sea
    50.2 -8 Celtic Sea
    56.5 -7 Sea of the Hebrides
    60.2 20.4 Archipelago Sea
    68.7 -13 Iceland Sea
    62.5 -34 Irminger Sea
    86 -65 Lincoln Sea
    82.5 -15 Wandel Sea
    10 96 Andaman Sea
    -5 111 Java Sea
    3.3 121.5 Celebes Sea
    8.5 120 Sulu Sea
    -5.7 127.5 Banda Sea
    -9.5 133 Arafura Sea
    -11.5 126.5 Timor Sea
    -7.8 120.8 Flores Sea
    -7.4 115.7 Bali Sea
    -9.7 122 Savu Sea
    -2.6 128.8 Seram Sea
    0.2 127 Molucca Sea
    0.6 129 Halmahera Sea
    -7.8 150.5 Solomon Sea
    -3.5 148.5 Bismarck Sea
    -18.5 177.5 Koro Sea
    12.8 122.1 Sibuyan Sea
    11.8 123.7 Visayan Sea
    9 124.1 Bohol Sea
    34.2 133.3 Seto Inland Sea
    38.5 120.3 Bohai Sea
    -57 -45 Scotia Sea
    -70 -85 Bellingshausen Sea
    -72 -112 Amundsen Sea
    -66 80 Davis Sea
    -67 72 Cooperation Sea
    -69 5 Lazarev Sea
    -66.5 42 Cosmonauts Sea
    -64 107 Mawson Sea
    -66 145 Dumont d’Urville Sea`,
  gulf: `
    25 -90 Gulf of Mexico
    58 -145 Gulf of Alaska
    26.8 51.7 Persian Gulf
    12.4 48 Gulf of Aden
    2 3 Gulf of Guinea
    10 101.5 Gulf of Thailand
    -13.5 139 Gulf of Carpentaria
    27 -111.2 Gulf of California
    48 -62 Gulf of Saint Lawrence
    24.8 58.5 Gulf of Oman
    63 20 Gulf of Bothnia
    59.8 26 Gulf of Finland
    57.8 23.5 Gulf of Riga
    43 -68.5 Gulf of Maine
    42.6 4 Gulf of Lion
    31.7 18.2 Gulf of Sidra
    34.1 10.7 Gulf of Gabès
    39.8 17.4 Gulf of Taranto
    44.1 8.9 Gulf of Genoa
    45.5 13.3 Gulf of Trieste
    40.2 9.75 Gulf of Orosei
    36.7 -7.1 Gulf of Cádiz
    28.7 33.1 Gulf of Suez
    28.7 34.7 Gulf of Aqaba
    20 107.7 Gulf of Tonkin
    8.5 79 Gulf of Mannar
    22.6 69.5 Gulf of Kutch
    21.2 72.2 Gulf of Khambhat
    -34.5 138 Gulf St Vincent
    -34.3 137 Spencer Gulf
    -36.4 175 Hauraki Gulf
    -8.5 144.8 Gulf of Papua
    -0.3 121.2 Gulf of Tomini
    15.5 95.9 Gulf of Martaban
    7.8 -79 Gulf of Panama
    15.7 -95 Gulf of Tehuantepec
    16.1 -88 Gulf of Honduras
    9.3 -81 Gulf of Mosquitos
    11.5 -71 Gulf of Venezuela
    10.3 -62 Gulf of Paria
    -3 -80.5 Gulf of Guayaquil
    -46 -66.3 San Jorge Gulf
    -41.6 -64.2 San Matías Gulf
    -45.6 -74.9 Gulf of Penas
    69.5 -100 Queen Maud Gulf
    68.4 -111.5 Coronation Gulf
    70.5 -122 Amundsen Gulf
    69.7 -88 Gulf of Boothia
    73 74 Gulf of Ob
    61 158 Shelikhov Gulf
    64 -179 Gulf of Anadyr
    38.2 22.5 Gulf of Corinth`,
  bay: `
    60 -86 Hudson Bay
    15 88 Bay of Bengal
    45 -4.5 Bay of Biscay
    74 -68 Baffin Bay
    52.8 -80.3 James Bay
    45 -65.8 Bay of Fundy
    68 -79.5 Foxe Bay
    59.3 -67.5 Ungava Bay
    57.3 -159.5 Bristol Bay
    37.8 -76.15 Chesapeake Bay
    39.1 -75.2 Delaware Bay
    37.7 -122.3 San Francisco Bay
    36.8 -121.95 Monterey Bay
    41.85 -70.3 Cape Cod Bay
    42.35 -70.85 Massachusetts Bay
    41.6 -71.37 Narragansett Bay
    27.65 -82.6 Tampa Bay
    30.4 -88 Mobile Bay
    29.5 -94.9 Galveston Bay
    25.5 -80.25 Biscayne Bay
    25 -80.8 Florida Bay
    29.7 -84.9 Apalachicola Bay
    33.9 -118.6 Santa Monica Bay
    45.4 -81 Georgian Bay
    44.9 -87.5 Green Bay
    43.85 -83.5 Saginaw Bay
    59.5 -151.5 Kachemak Bay
    58.6 -136.1 Glacier Bay
    59.9 -141.5 Icy Bay
    59.65 -139.8 Yakutat Bay
    20.9 -94.5 Bay of Campeche
    47.8 -53.5 Trinity Bay
    47.2 -54.5 Placentia Bay
    48.8 -53.3 Bonavista Bay
    47.5 -53.1 Conception Bay
    50.2 -56.4 White Bay
    47.9 -65 Chaleur Bay
    -33 134 Great Australian Bight
    -38.1 144.9 Port Phillip Bay
    -27.3 153.25 Moreton Bay
    -25 152.9 Hervey Bay
    -25.8 113.8 Shark Bay
    -37.5 177.2 Bay of Plenty
    -39.3 177.5 Hawke Bay
    -40.75 172.8 Golden Bay
    -41 173.15 Tasman Bay
    -43.5 172.9 Pegasus Bay
    49.6 -0.7 Bay of the Seine
    48.7 -1.8 Bay of Mont Saint-Michel
    54 -3.1 Morecambe Bay
    52.3 -4.5 Cardigan Bay
    50.6 -2.95 Lyme Bay
    53.1 -9.3 Galway Bay
    54.5 -8.5 Donegal Bay
    57.8 -3.5 Moray Firth
    56.15 -2.8 Firth of Forth
    55.4 -5 Firth of Clyde
    54 8 German Bight
    54.4 10.6 Bay of Kiel
    54.2 11.3 Bay of Mecklenburg
    54.6 19 Gdańsk Bay
    64.3 -23.2 Faxaflói
    65.2 -23.4 Breiðafjörður
    40.7 14.2 Bay of Naples
    35.5 139.8 Tokyo Bay
    34.5 135.2 Osaka Bay
    34.8 136.8 Ise Bay
    37 137.2 Toyama Bay
    42.3 140.7 Uchiura Bay
    14.5 120.75 Manila Bay
    -25.9 32.75 Maputo Bay
    -33.9 25.8 Algoa Bay
    -34.2 18.65 False Bay
    -15.5 49.8 Antongil Bay
    -13 -38.6 Bay of All Saints
    -22.85 -43.15 Guanabara Bay
    -39 -61.5 Bahía Blanca
    -2.4 -44 São Marcos Bay
    -42.6 -64.6 Golfo Nuevo
    20.6 -105.5 Bay of Banderas
    43 132 Peter the Great Gulf
    46.4 142.9 Aniva Bay
    69.2 -51.9 Disko Bay
    43.6 -70.1 Casco Bay
    38.7 118.3 Bohai Bay`,
  strait: `
    67 -57.5 Davis Strait
    62.3 -71 Hudson Strait
    66 -27 Denmark Strait
    65.8 -168.8 Bering Strait
    35.95 -5.6 Strait of Gibraltar
    51 1.5 Strait of Dover
    24 -80.7 Straits of Florida
    24.6 119.5 Taiwan Strait
    34.5 129 Korea Strait
    3.5 100 Strait of Malacca
    -40 145.5 Bass Strait
    -41.2 174.5 Cook Strait
    -46.7 168.3 Foveaux Strait
    -9.9 142.3 Torres Strait
    26.6 56.5 Strait of Hormuz
    12.6 43.3 Bab-el-Mandeb
    48.25 -123.8 Strait of Juan de Fuca
    49.4 -124.1 Strait of Georgia
    50.75 -127.2 Queen Charlotte Strait
    53.3 -130.9 Hecate Strait
    57.9 -154.8 Shelikof Strait
    57.5 -134.8 Chatham Strait
    51.6 -56.4 Strait of Belle Isle
    47.4 -59.9 Cabot Strait
    46.3 -63.8 Northumberland Strait
    80.5 -68.5 Nares Strait
    71.2 -96.5 Franklin Strait
    58 11 Kattegat
    57.8 9 Skagerrak
    55.7 12.75 Øresund
    38.2 15.6 Strait of Messina
    37.2 11.2 Strait of Sicily
    41.3 9.25 Strait of Bonifacio
    40.2 18.8 Strait of Otranto
    41.15 29.07 Bosporus
    40.35 26.6 Dardanelles
    45.2 36.55 Kerch Strait
    49 141 Strait of Tartary
    45.7 142 La Pérouse Strait
    41.4 140.4 Tsugaru Strait
    20.2 121.3 Luzon Strait
    -0.8 118.5 Makassar Strait
    -2.2 108.2 Karimata Strait
    -6 105.7 Sunda Strait
    -8.7 115.75 Lombok Strait
    10 79.7 Palk Strait
    20.2 110.3 Qiongzhou Strait
    -53.5 -70.7 Strait of Magellan
    20 -73.8 Windward Passage
    18.3 -67.8 Mona Passage
    70.4 57.5 Kara Strait
    77.9 102 Vilkitsky Strait
    73 142 Laptev Strait
    72 -94.5 Bellot Strait
    63.3 -83.5 Fisher Strait`,
  channel: `
    50.2 -1.5 English Channel
    -18 41 Mozambique Channel
    52 -6.3 St George’s Channel
    55.2 -6 North Channel
    21.7 -86 Yucatán Channel
    -58.5 -65 Drake Passage
    34.25 -119.8 Santa Barbara Channel
    33.55 -118.2 San Pedro Channel
    21.3 -157.4 Kaiwi Channel
    20.4 -156 ʻAlenuihāhā Channel
    21.9 -158.9 Kauaʻi Channel
    23 -78 Old Bahama Channel
    72 -102 M’Clintock Channel
    65 -83 Foxe Channel
    -54.9 -68.2 Beagle Channel
    10 92.5 Ten Degree Channel
    7.5 73 Eight Degree Channel
    51.3 -4 Bristol Channel`,
  sound: `
    41.1 -72.9 Long Island Sound
    47.6 -122.45 Puget Sound
    60.6 -147.2 Prince William Sound
    64 -163.5 Norton Sound
    66.7 -162.5 Kotzebue Sound
    35.3 -76 Pamlico Sound
    36.07 -76 Albemarle Sound
    41.45 -70.25 Nantucket Sound
    41.35 -71.1 Rhode Island Sound
    30.3 -88.8 Mississippi Sound
    51.9 -128.5 Queen Charlotte Sound
    49.5 -123.3 Howe Sound
    49.65 -126.5 Nootka Sound
    48.85 -125.3 Barkley Sound
    65 -65.5 Cumberland Sound
    73.5 -84 Admiralty Inlet
    57 -135.55 Sitka Sound
    57.1 -5.8 Sound of Sleat
    -45.28 166.88 Doubtful Sound
    -44.6 167.85 Milford Sound
    -41.1 174.2 Queen Charlotte Sound
    -77.5 165 McMurdo Sound
    70.5 -25 Scoresby Sund
    24.6 -77.3 Tongue of the Ocean
    74.2 -108 Viscount Melville Sound
    74.2 -84 Lancaster Sound
    24.4 -76.3 Exuma Sound
    58.15 -136.4 Cross Sound`,
  inlet: `
    60.5 -152 Cook Inlet
    50.8 -125.6 Knight Inlet
    50.1 -123.85 Jervis Inlet
    49.35 -122.93 Burrard Inlet
    51.5 -127.5 Rivers Inlet
    70.3 -68.4 Clyde Inlet
    63.45 -91 Chesterfield Inlet
    54.75 -130.4 Portland Inlet`,
  fjord: `
    61.1 5.5 Sognefjord
    60.2 6.1 Hardangerfjord
    63.6 10.3 Trondheimsfjord
    68.3 15.5 Vestfjorden
    70.5 26.8 Porsangerfjorden
    70.05 29.9 Varangerfjorden
    59.4 10.6 Oslofjord
    62.1 7.1 Geirangerfjord
    65.95 -18.3 Eyjafjörður
    79 12 Kongsfjorden
    78.3 15 Isfjorden`,
  lagoon: `
    45.4 12.35 Venetian Lagoon
    -31.3 -51.4 Lagoa dos Patos
    27 -97.45 Laguna Madre
    54.4 19.65 Vistula Lagoon
    55.1 21.1 Curonian Lagoon
    6.5 3.5 Lagos Lagoon
    53.8 14.3 Szczecin Lagoon
    27.9 -80.5 Indian River
    15.3 -83.6 Caratasca Lagoon`,
  reef: `
    -18.5 147.7 Great Barrier Reef
    24.9 -80.5 Florida Reef
    17.3 -87.9 Belize Barrier Reef
    -22 166 New Caledonia Barrier Reef
    -22.7 113.6 Ningaloo Reef
    8.9 119.9 Tubbataha Reefs
    -17.1 119.4 Rowley Shoals
    -14.05 121.9 Scott Reef
    23.4 -80.3 Cay Sal Bank
    16.9 -78 Pedro Bank`,
  river: `
    48.6 -68.5 Saint Lawrence River
    -35.2 -56.8 Río de la Plata
    0.5 -49.8 Mouth of the Amazon
    53.6 0 Humber
    51.5 0.8 Thames Estuary
    46.25 -123.7 Columbia River
    45.5 -0.95 Gironde`,
  water: `
    53.4 5.4 Wadden Sea
    55.2 10.9 Great Belt
    58.3 -5.8 The Minch
    57.5 -6.9 Little Minch
    58.7 -3.2 Pentland Firth
    58.85 -3.1 Scapa Flow
    50.75 -1.25 The Solent
    51.55 4 Oosterschelde
    57 -132.9 Stephens Passage
    53.2 -129.2 Inside Passage
    54.4 -132 Dixon Entrance
    46.95 -124.1 Grays Harbor`,
  undersea: `
    11.35 142.2 Mariana Trench
    0 -25 Mid-Atlantic Ridge
    38 -31 Mid-Atlantic Ridge
    -8 -108 East Pacific Rise
    -40 -112 East Pacific Rise
    -22 -71.5 Atacama Trench
    -23 -174.5 Tonga Trench
    -32 -178 Kermadec Trench
    19.8 -66.5 Puerto Rico Trench
    44 150.5 Kuril–Kamchatka Trench
    37 143.8 Japan Trench
    51 -172 Aleutian Trench
    10 126.7 Philippine Trench
    -10.3 110 Java Trench
    -56 -25 South Sandwich Trench
    14 -95 Middle America Trench
    19 -80 Cayman Trough
    44 -50 Grand Banks
    41.5 -67.5 Georges Bank
    54.7 2.5 Dogger Bank
    53.5 -14 Porcupine Bank
    57.6 -13.7 Rockall Bank
    60.9 -8.7 Faroe Bank
    63.5 -10.5 Iceland–Faroe Ridge
    38 168 Emperor Seamounts
    25 -170 Hawaiian Ridge
    24 -128 Murray Fracture Zone
    40 -135 Mendocino Fracture Zone
    15 -125 Clarion Fracture Zone
    4 -125 Clipperton Fracture Zone
    -52 -48 Falkland Plateau
    -54 75 Kerguelen Plateau
    -28 62 Southwest Indian Ridge
    -44 92 Southeast Indian Ridge
    -10 88.5 Ninety East Ridge
    2 66 Carlsberg Ridge
    -28 3 Walvis Ridge
    -31 -35 Rio Grande Rise
    -44 178 Chatham Rise
    -30 162 Lord Howe Rise
    -50 172 Campbell Plateau
    -2 158 Ontong Java Plateau
    33 158 Shatsky Rise
    32 -65 Bermuda Rise
    35 -60 Sohm Plain
    31 -72 Hatteras Plain
    18 -55 Nares Plain
    26 -20 Canary Basin
    -20 -25 Brazil Basin
    -30 5 Cape Basin
    -45 -45 Argentine Basin
    -15 -85 Peru Basin
    -40 -90 Chile Basin
    87 60 Gakkel Ridge
    87 145 Lomonosov Ridge
    85 -140 Alpha Ridge
    74 -150 Canada Basin
    36.7 -122.3 Monterey Canyon
    46.5 -129.8 Juan de Fuca Ridge
    45.5 -126.5 Cascadia Basin
    53.5 -135.6 Bowie Seamount
    39.6 -67 New England Seamounts
    69 -8 Jan Mayen Ridge`,
};

/** `[{ cls, name, coordinates }]`, the most important of a class first. */
export const seas = Object.entries(lists).flatMap(([cls, list]) =>
  list
    .trim()
    .split('\n')
    .map((line) => {
      // Only the first line of a list loses its indentation to trim(), so the pattern has to skip
      // leading spaces itself. The two numbers are each followed by exactly one space, and
      // everything after the second space is the name, inner spaces included: "13.5 114 South
      // China Sea" gives 13.5, 114 and "South China Sea". The empty first slot skips the whole
      // match. A line that doesn't fit, such as a blank one in the middle of a list, makes match()
      // return null, and taking it apart then throws while the module loads, so a malformed entry
      // stops every importer instead of vanishing from the map.
      const [, latitude, longitude, name] = line.match(/^\s*(\S+) (\S+) (.+)$/);
      // The lists have latitude first, but GeoJSON wants longitude first, so the two change places
      // here: "84 -170 Arctic Ocean" becomes cls "ocean" with coordinates [-170, 84]. Number()
      // turns text that isn't a number into NaN without an error, so a typing mistake in a
      // coordinate isn't caught at this point. makeNames takes coordinates for the geometry and
      // passes on the rest as the properties of the point, so a field added here would end up in
      // the tiles too. Repeated names, such as the two of the Southern Ocean, stay separate
      // entries with a point each.
      return { cls, name, coordinates: [Number(longitude), Number(latitude)] };
    }),
);
