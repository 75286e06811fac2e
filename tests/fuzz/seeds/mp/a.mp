[IMG ID]
ID=1
Name=Town
CodePage=1251
Datum=European 1950
Levels=2
Level0=24
Level1=20
[END-IMG ID]
[POI]
Type=0x2A00
Label=Bar
CityIdx=1
Data0=(42.5,1.5)
[END]
[POLYLINE]
Type=0x6
Label=~[0x05]N-340
DirIndicator=1
RouteParam=3,2,1,0,0,0,0,0,0,1,0,0
Data0=(0,0),(0,1),(0,2)
Nod1=0,5,0
Nod2=2,6,1
Numbers1=0,O,1,9,E,2,10
[END]
[POLYGON]
Type=0x13
Data0=(0,0),(1,0),(0,1)
Data0=(0,0),(2,0),(0,2)
[END]
[Restrict]
Nod=5
TraffPoints=1,2,3
TraffRoads=1,2
[END-Restrict]
