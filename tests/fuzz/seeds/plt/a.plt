OziExplorer Track Point File Version 2.1
WGS 84
Altitude is in Feet
Reserved 3
0,4,255,Walk,1,0,2,8421376
2
45.1,7.2,0,-777,45245.5

45.2,7.2,1,1000,45245.75
45.3,7.2,0,0,45245.8
