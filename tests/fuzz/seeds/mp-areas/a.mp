[IMG ID]
CodePage=1252
LblCoding=9
[END-IMG ID]
[COUNTRIES]
Country1=Spain~[0x1d]ESP
[END-COUNTRIES]
[REGIONS]
Region1=Girona
CountryIdx1=1
[END-REGIONS]
[CITIES]
City1=Pals
RegionIdx1=1
[END-CITIES]
[POI]
Type=0x700
Label=Pals
CityIdx=1
Data0=(41.97,3.14)
[END]
[POLYLINE]
Type=0x6
CityIdx=1
Data0=(41.97,3.14),(41.98,3.15)
[END]
