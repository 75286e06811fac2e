#!/usr/bin/python3
"""Turns an OpenStreetMap extract into sources and jobs for the map factory (docs/making-maps.md).

Each format gets a folder with "map.creator" (or its vendor's extension), "version.ini" and "sources". It needs
Debian's python3-pyosmium and python3-gdal, and shares no code with the program.
"""
import argparse
import math
import random
import re
import unicodedata
from array import array
from collections import Counter, defaultdict, namedtuple
from dataclasses import dataclass, field, replace
from difflib import SequenceMatcher
from functools import cached_property, lru_cache
from itertools import chain, count, filterfalse, groupby, pairwise
from pathlib import Path
from statistics import median
from sys import intern
from xml.sax.saxutils import quoteattr

import osmium
from osgeo import ogr

ogr.UseExceptions()

# What each kind of road, area, line and place is in each format. `layer` is the factory's own id.
RoadKind = namedtuple("RoadKind", "layer kmh mp navteq")
TRACK, FOOTPATH = RoadKind(25, 15, 0x0A, 5), RoadKind(12, 5, 0x0E, 5)
ROADS = {
    "motorway": RoadKind(0, 120, 0x01, 1), "motorway_link": RoadKind(0, 60, 0x09, 1),
    "trunk": RoadKind(1, 100, 0x02, 2), "trunk_link": RoadKind(1, 50, 0x08, 2),
    "primary": RoadKind(1, 80, 0x02, 2), "primary_link": RoadKind(2, 40, 0x03, 3),
    "secondary": RoadKind(2, 70, 0x03, 3), "secondary_link": RoadKind(2, 40, 0x03, 3),
    "tertiary": RoadKind(3, 60, 0x05, 4), "tertiary_link": RoadKind(3, 40, 0x05, 4),
    "unclassified": RoadKind(4, 50, 0x00, 5), "residential": RoadKind(6, 30, 0x06, 5),
    "living_street": RoadKind(7, 10, 0x06, 5), "service": RoadKind(7, 20, 0x07, 5),
    "track": TRACK}
PATHS = {  # for walkers
    "pedestrian": RoadKind(8, 5, 0x0D, 5), "footway": FOOTPATH, "path": FOOTPATH, "bridleway": FOOTPATH,
    "steps": RoadKind(13, 2, 0x0F, 5), "cycleway": RoadKind(14, 18, 0x10, 5), "track": FOOTPATH}
SHARED = {PATHS["pedestrian"]: RoadKind(9, 18, 0x0D, 5), FOOTPATH: RoadKind(10, 18, 0x0E, 5)}  # with cyclists
# Who may use a road: of these tags the first that is there counts.
DRIVING, CYCLING, WALKING = ("motorcar", "motor_vehicle", "vehicle", "access"), ("bicycle", "vehicle", "access"), ("foot", "access")
CLOSED = {"no", "private", "agricultural", "forestry", "delivery", "customers", "permit", "emergency", "dismount"}
BARRIERS = {"bollard", "block", "cycle_barrier", "stile", "kissing_gate", "turnstile", "jersey_barrier"}
Kind = namedtuple("Kind", "layer mp navteq teleatlas")
WATER, FOREST, RAILWAY = Kind(7171, 0x3C, 500421, 4310), Kind(7173, 0x50, 900202, 7120), Kind(7937, 0x14, 0, 4210)
AREAS = {
    ("natural", "water"): WATER, ("waterway", "riverbank"): WATER, ("landuse", "reservoir"): WATER,
    ("landuse", "forest"): FOREST, ("natural", "wood"): FOREST,
    ("landuse", "residential"): Kind(7168, 0x01, 900101, 3110), ("landuse", "industrial"): Kind(7169, 0x0C, 2000200, 9715),
    ("leisure", "park"): Kind(7181, 0x17, 900150, 7170), ("landuse", "cemetery"): Kind(7429, 0x1A, 2000420, 9788),
    ("leisure", "pitch"): Kind(7437, 0x19, 2000457, 9768)}
BUILDING = Kind(7455, 0x13, None, 7110)
RIVER = Kind(7171, 0x1F, 500412, 4310)
LINES = {("waterway", "river"): RIVER, ("waterway", "canal"): RIVER, ("railway", "rail"): RAILWAY}
HOTEL, SCHOOL, BANK = Kind(5337, 0x2B00, 7011, 7314), Kind(6154, 0x2C05, 8211, 7372), Kind(6145, 0x2F06, 6000, 7328)
SHOP, FOOD_SHOP = Kind(5634, 0x2E04, 6512, 7373), Kind(5634, 0x2E02, 5400, 7332)
STATION, SUBWAY, STOP = Kind(4612, 0x2F08, 4013, 7380), Kind(4611, 0x2F08, 4100, 7380), Kind(4609, 0x2F17, 4170, 9942)
RAILWAY_STOPS = {"station": STATION, "halt": STATION, "tram_stop": STOP}
PLACE_KEYS = "amenity", "tourism", "information", "shop", "highway", "aeroway", "historic", "leisure", "natural", "sport"
SIGHT, CAMPSITE, HUT = Kind(5121, 0x2C04, 7999, 7376), Kind(5125, 0x2B03, 9517, 7360), Kind(5362, 0x2B00, 7011, 7314)
DOCTOR, POOL = Kind(5895, 0x4B00, 0, 0), Kind(5379, 0x2D09, 7997, 7338)  # 0: the factory calls it another service
PLACES = {
    "restaurant": Kind(4353, 0x2A00, 5800, 7315), "fast_food": Kind(4376, 0x2A07, 5800, 7315),
    "cafe": Kind(4382, 0x2A0E, 9996, 9376), "ice_cream": Kind(4383, 0x2A0E, 9996, 9376),
    "bar": Kind(5636, 0x2D02, 5813, 9379), "pub": Kind(5636, 0x2D02, 5813, 9379),
    "bus_stop": STOP, "bus_station": STOP,
    "ferry_terminal": Kind(4616, 0x2F09, 4482, 7352), "aerodrome": Kind(4614, 0x2F04, 4581, 7383),
    "car_rental": Kind(4621, 0x2F02, 7510, 7312), "charging_station": Kind(4628, 0x3000, 0, 0),
    "fuel": Kind(4613, 0x2F01, 5540, 7311), "parking": Kind(4619, 0x2F0B, 7520, 7369), "bank": BANK, "atm": BANK,
    "post_office": Kind(6150, 0x2F05, 9530, 7324), "police": Kind(6148, 0x3001, 9221, 7322),
    "hospital": Kind(5889, 0x3002, 8060, 7321), "pharmacy": Kind(5890, 0x2E05, 9565, 7326), "doctors": DOCTOR, "clinic": DOCTOR,
    "supermarket": FOOD_SHOP, "convenience": FOOD_SHOP, "bakery": FOOD_SHOP,
    "mall": SHOP, "department_store": SHOP, "marketplace": SHOP, "bicycle": Kind(5637, 0x2E0A, 6512, 7373),
    "school": SCHOOL, "college": SCHOOL, "university": SCHOOL, "library": Kind(6151, 0x2C03, 8231, 9913),
    "townhall": Kind(6155, 0x3003, 9121, 7367), "place_of_worship": Kind(6160, 0x2C0B, 9992, 7339),
    "cinema": Kind(4868, 0x2D03, 7832, 7342), "theatre": Kind(4869, 0x2D01, 7929, 7318),
    "museum": Kind(6146, 0x2C02, 8410, 7317), "attraction": SIGHT, "castle": SIGHT,
    "viewpoint": Kind(5348, 0x5200, 7999, 7337), "office": Kind(5357, 0x4C00, 7389, 7316),  # of the tourist board
    "hotel": HOTEL, "hostel": HOTEL, "guest_house": HOTEL, "motel": HOTEL,
    "alpine_hut": HUT, "wilderness_hut": HUT, "shelter": HUT, "camp_site": CAMPSITE, "caravan_site": CAMPSITE,
    "toilets": Kind(6172, 0x3000, 0, 0), "drinking_water": Kind(5361, 0x5000, 0, 0),
    "playground": Kind(5363, 0x2C06, 7947, 7376), "picnic_site": Kind(5360, 0x4A00, 7897, 7395),
    "beach": Kind(5126, 0x6604, 7947, 7376), "swimming_pool": POOL, "water_park": POOL, "swimming": POOL,
    "zoo": Kind(5129, 0x2C07, 7996, 9927), "theme_park": Kind(5128, 0x2C01, 7996, 7376), "peak": Kind(5131, 0x6616, 7999, 7376)}
ONLY_WITH_NAME = "shelter", "swimming_pool", "swimming"  # others are those of bus stops and gardens
SETTLEMENTS = {  # for Navteq a population, for TeleAtlas a display class
    "city": Kind(8195, 0x0600, 200000, 7), "town": Kind(8196, 0x0A00, 20000, 9), "village": Kind(8197, 0x0D00, 2000, 11),
    "hamlet": Kind(8198, 0x0D00, 0, 12)}
WITHOUT_HOUSES = "motorway", "motorway_link", "trunk", "trunk_link"
TOWN_LEVELS = "8", "7", "6"  # the admin_level of towns, the one that counts first in front
METRES_PER_DEGREE = 111195
VILLAGE_REACH = 0.05  # degrees
EDITION = "ed1"
OUT_OF_ORDER = "out of order"  # as osmium says it
new_nodes = count(10**12)  # that the extract doesn't have

Address = namedtuple("Address", "number street postcode city at")
House = namedtuple("House", "along number postcode street city")  # metres along its piece
Turn = namedtuple("Turn", "source node target")  # two pieces and the node between


class Thing(namedtuple("Thing", "kind name wkb")):
    __slots__ = ()
    geometry = property(lambda self: ogr.CreateGeometryFromWkb(self.wkb))


@dataclass(eq=False)
class Town:
    name: str
    outline: ogr.Geometry
    number: int = 0


@dataclass(eq=False, slots=True)
class Piece:
    """A road from one junction to the next."""
    way: int
    tags: dict
    nodes: array
    places: array  # longitude and latitude in turn: a list of points takes seven times the memory
    for_walkers: bool
    for_cyclists: bool  # they may ride there, too
    toll: bool
    id: int = 0
    towns: tuple = (0, 0)  # the numbers of those that list it
    tmc: str = ""
    houses: tuple = ((), ())  # left and right

    points = property(lambda self: list(zip(self.places[::2], self.places[1::2])))
    name = property(lambda self: self.tags.get("name", ""))
    roundabout = property(lambda self: not self.for_walkers and self.tags.get("junction") == "roundabout")
    ramp = property(lambda self: not self.for_walkers and self.tags["highway"] in ("motorway_link", "trunk_link"))
    tunnel = property(lambda self: self.tags.get("tunnel") == "yes")
    level = property(lambda self: leading_number(self.tags.get("layer", "")))
    ends = property(lambda self: (self.nodes[0], self.nodes[-1]))
    middle = property(lambda self: self.points[len(self.nodes) // 2])
    metres = property(lambda self: sum(math.hypot(*offset(a, b)) for a, b in pairwise(self.points)))

    @property
    def kind(self):
        highway = self.tags["highway"]
        if not self.for_walkers:
            return ROADS[highway]
        kind = PATHS.get(highway, PATHS["pedestrian"])
        return SHARED.get(kind, kind) if self.for_cyclists else FOOTPATH if highway == "cycleway" else kind

    @property
    def oneway(self):
        usual = "yes" if self.tags.get("junction") == "roundabout" or self.tags["highway"] == "motorway" else "no"
        return {"yes": 1, "true": 1, "1": 1, "-1": -1}.get(self.tags.get("oneway", usual), 0)

    def part(self, first, last):
        return replace(self, nodes=self.nodes[first:last + 1], places=self.places[2 * first:2 * last + 2])

    def may_leave(self, node):
        return not self.oneway or node == self.ends[self.oneway < 0]

    def far_end(self, node):
        return self.ends[self.ends[0] == node]

    def numbers(self, side):
        """The first and the last house number of that side, as the road is drawn."""
        along = [house.number for house in sorted(self.houses[side])] or [0]
        return (min(along), max(along))[::1 if along[0] <= along[-1] else -1]

    def postcode(self, side):
        return next((house.postcode for own in (side, not side) for house in self.houses[own] if house.postcode), "")


def spread_of_numbers(piece):
    return max(abs(last - first) for first, last in map(piece.numbers, (0, 1)))


def leading_number(text):
    found = re.match(r"-?\d{1,4}", text)
    return int(found[0]) if found else 0


def speed_limit(piece):
    """In km/h; 0: the map doesn't tell."""
    text = "" if piece.for_walkers else piece.tags.get("maxspeed", "")
    return round(leading_number(text) * (1.609344 if text.endswith("mph") else 1))


def speed(piece):
    """The limit, or else what is usual on such a road."""
    return speed_limit(piece) or piece.kind.kmh


def offset(a, b):
    """Metres east and north."""
    return (b[0] - a[0]) * METRES_PER_DEGREE * math.cos(math.radians(a[1])), (b[1] - a[1]) * METRES_PER_DEGREE


def geometry(kind, points):
    made = ogr.Geometry(kind)
    for point in points:
        made.AddPoint_2D(*point)
    return made


def point(at):
    return geometry(ogr.wkbPoint, [at])


def line(points):
    return geometry(ogr.wkbLineString, points)


def polygon(points):
    made = ogr.Geometry(ogr.wkbPolygon)
    made.AddGeometry(geometry(ogr.wkbLinearRing, points + points[:1]))
    return made


def box(west, south, east, north):
    return polygon([(west, south), (west, north), (east, north), (east, south)])


def bounds(pieces, margin=0.005):
    longitudes, latitudes = ([at[i] for piece in pieces for at in piece.points] for i in (0, 1))
    return min(longitudes) - margin, min(latitudes) - margin, max(longitudes) + margin, max(latitudes) + margin


class Cells:
    """Things by where they are, so that only those around a place are asked."""

    def __init__(self, metres, latitude):
        self.height = metres / METRES_PER_DEGREE
        self.width = self.height / math.cos(math.radians(latitude))
        self.things = defaultdict(list)

    def cell(self, at):
        return int(at[0] // self.width), int(at[1] // self.height)

    def add(self, thing, points):
        """Into each cell that the box around two points in a row touches."""
        cells = set()
        for a, b in zip(points, points[1:] or points):
            (x, y), (x2, y2) = self.cell(a), self.cell(b)
            cells.update((i, k) for i in range(min(x, x2), max(x, x2) + 1) for k in range(min(y, y2), max(y, y2) + 1))
        for cell in cells:
            self.things[cell].append(thing)

    def around(self, cell, rings=1):
        reach = range(-rings, rings + 1)
        return [thing for i in reach for k in reach for thing in self.things.get((cell[0] + i, cell[1] + k), ())]


# ---- Reading ----

def told(tags, keys):
    return next((tags[key] for key in keys if key in tags), "")


def is_open(tags, usually=True, to=DRIVING):
    access = told(tags, to)
    return not CLOSED.issuperset(access.split(";")) if access else usually


class Extract(osmium.SimpleHandler):
    ROAD_TAGS = "highway", "name", "oneway", "junction", "tunnel", "layer", "maxspeed", "lanes"

    def __init__(self, path):
        super().__init__()
        self.roads, self.restrictions, self.addresses, self.barriers = [], [], [], set()
        self.areas, self.lines, self.places, self.settlements = [], [], [], []
        self.boundaries = defaultdict(list)
        self.name = path.name.partition(".osm")[0]
        self.shapes = osmium.geom.WKBFactory()
        self.has_ways = False
        try:
            self.apply_file(str(path), locations=True)
        except RuntimeError as error:
            if OUT_OF_ORDER not in str(error):
                raise
            raise SystemExit('The extract isn\'t sorted. Convert what "osmium sort" makes of it (Debian\'s package osmium-tool).') from None

    def take_spot(self, tags, points):
        at = tuple(sum(values) / len(points) for values in zip(*points))
        number, street = leading_number(tags.get("addr:housenumber", "")), tags.get("addr:street", "")
        if number > 0 and re.search(r"\w", street):
            self.addresses.append(Address(number, *map(intern, (street, tags.get("addr:postcode", ""), tags.get("addr:city", ""))), at))
        kinds = [PLACES.get(tags.get(key)) for key in PLACE_KEYS if "name" in tags or tags.get(key) not in ONLY_WITH_NAME]
        kinds.append(SUBWAY if tags.get("station") in ("subway", "light_rail") else RAILWAY_STOPS.get(tags.get("railway")))
        self.places += [Thing(kind, tags.get("name", ""), bytes(point(at).ExportToWkb())) for kind in dict.fromkeys(kinds) if kind]

    def node(self, node):
        if self.has_ways:  # which need their nodes first
            raise RuntimeError(OUT_OF_ORDER)
        if not node.tags:
            return
        tags, at = node.tags, (node.location.lon, node.location.lat)
        self.take_spot(tags, [at])
        if tags.get("place") in SETTLEMENTS and "name" in tags:
            self.settlements.append(Thing(SETTLEMENTS[tags["place"]], tags["name"], bytes(point(at).ExportToWkb())))
        if "barrier" in tags and not is_open(tags, tags["barrier"] not in BARRIERS and tags.get("locked") != "yes"):
            self.barriers.add(node.id)

    def way(self, way):
        self.has_ways = True
        tags = way.tags
        known = [node for node in way.nodes if node.location.valid()]
        points = [(node.lon, node.lat) for node in known]
        if len(points) < 2:
            return
        kind = tags.get("highway")
        if (kind in ROADS or kind in PATHS) and (tags.get("area") != "yes" or kind == "pedestrian"):  # a square has an address
            own = {key: intern(tags[key]) for key in self.ROAD_TAGS if key in tags}
            for_walkers = kind not in ROADS or not is_open(tags, kind != "track")
            # Walkers avoid toll roads, and so they do those that are closed to all.
            toll = tags.get("toll") == "yes" or (for_walkers and told(tags, WALKING) in ("no", "private"))
            own_way = kind == "cycleway" or (kind in ROADS and tags.get("tracktype") != "grade5")  # which is soft ground
            may_ride = is_open(tags, to=CYCLING) if own_way else tags.get("bicycle") in ("yes", "designated", "permissive")
            self.roads.append(Piece(way.id, own, array("q", (node.ref for node in known)), array("d", chain(*points)),
                                    for_walkers, may_ride, toll))
        self.lines += [Thing(kind, tags.get("name", ""), bytes(line(points).ExportToWkb()))
                       for (key, value), kind in LINES.items() if tags.get(key) == value]
        self.take_spot(tags, points)

    def area(self, area):
        tags = area.tags
        if not area.from_way():  # those are taken above
            self.take_spot(tags, [(node.lon, node.lat) for ring in area.outer_rings() for node in ring])
        kind = BUILDING if "building" in tags else next((kind for (key, value), kind in AREAS.items() if tags.get(key) == value), None)
        level = tags.get("admin_level") if tags.get("boundary") == "administrative" and "name" in tags else None
        if not (kind or level) or not area.num_rings()[0]:
            return
        outline = bytes.fromhex(self.shapes.create_multipolygon(area))
        if level:
            self.boundaries[level].append(Town(tags["name"], ogr.CreateGeometryFromWkb(outline)))
        else:
            self.areas.append(Thing(kind, tags.get("name", ""), outline))

    def relation(self, relation):
        members = {(member.role, member.type): member.ref for member in relation.members}
        roles = [("from", "w"), ("via", "n"), ("to", "w")]
        if "restriction" in relation.tags and all(role in members for role in roles):
            self.restrictions.append((relation.tags["restriction"].startswith("only"), *map(members.get, roles)))


def cut_roads(roads, barriers):
    """At shared nodes and barriers; and once more where a piece would have the same ends as another, for MP bans name only those."""
    known, cuts = set(), set(barriers)
    for road in roads:
        for node in road.nodes:
            (cuts if node in known else known).add(node)
    waiting = []
    while roads:  # they would take as much memory as the pieces
        road = roads.pop()
        ends = [i for i, node in enumerate(road.nodes) if node in cuts or i in (0, len(road.nodes) - 1)]
        waiting += [road.part(first, last) for first, last in zip(ends, ends[1:])]
    waiting.sort(key=lambda piece: -len(piece.nodes))
    pieces = {}
    while waiting:
        piece = waiting.pop()
        ends, middle = tuple(sorted(piece.ends)), len(piece.nodes) // 2
        if ends[0] != ends[1] and ends not in pieces:
            pieces[ends] = piece
        elif len(piece.nodes) > 2:
            waiting += [piece.part(0, middle), piece.part(middle, len(piece.nodes) - 1)]
    return list(pieces.values())


def close_at_barriers(pieces, barriers):
    """Of the roads that meet at a barrier only the longest stays open to cars."""
    meeting = defaultdict(list)
    for piece in pieces:
        for node in barriers.intersection(piece.ends):
            meeting[node].append(piece)
    for some in meeting.values():
        for piece in sorted((piece for piece in some if not piece.for_walkers), key=lambda piece: piece.metres)[:-1]:
            piece.for_walkers = True


def nearest_on(piece, at):
    """The distance, the metres along the piece, and the side: 0 for the left."""
    best, along = (math.inf, 0, 0), 0
    for a, b in pairwise(piece.points):
        (dx, dy), (x, y) = offset(a, b), offset(a, at)
        length = math.hypot(dx, dy) or 1e-9
        ahead = min(max((x * dx + y * dy) / length, 0), length)
        best = min(best, (math.hypot(x - dx * ahead / length, y - dy * ahead / length), along + ahead, int(dx * y < dy * x)))
        along += length
    return best


def cut_at_houses(piece, farthest=40):
    """Where a house would be found too far from its place: numbers are spread evenly from the first to the last."""
    def error(side, house):
        first, last = piece.numbers(side)
        return abs((house.number - first) / ((last - first) or 1) * piece.metres - house.along)

    if not any(piece.houses):
        return [piece]
    end = piece.metres - 1
    houses = [(error(side, house), min(house.along, end)) for side in (0, 1) for house in piece.houses[side]]
    inside = [house for house in houses if house[1] > 1]
    if not inside or max(houses)[0] < farthest:
        return [piece]
    cut, along = max(inside)[1], 0
    for i, (a, b) in enumerate(pairwise(piece.points), 1):
        length = math.hypot(*offset(a, b))
        if along + length > cut:
            break
        along += length
    node, share = array("q", [next(new_nodes)]), (cut - along) / length
    at = array("d", (x + (y - x) * share for x, y in zip(a, b)))
    before = replace(piece, nodes=piece.nodes[:i] + node, places=piece.places[:2 * i] + at, houses=([], []))
    behind = replace(piece, nodes=node + piece.nodes[i:], places=at + piece.places[2 * i:], houses=([], []))
    for side, houses in enumerate(piece.houses):
        before.houses[side].extend(house for house in houses if house.along < cut)
        behind.houses[side].extend(house._replace(along=house.along - cut) for house in houses if house.along >= cut)
        if before.houses[side] and behind.houses[side]:  # numbers go on from the one to the other, unless the first has that one
            onward, (lowest, highest) = min(behind.houses[side]), sorted(before.numbers(side))
            if not lowest <= onward.number <= highest:
                before.houses[side].append(onward._replace(along=cut))
    return cut_at_houses(before) + cut_at_houses(behind)


# ---- Addresses ----

@lru_cache(maxsize=1000)
def words(name):
    """Its words without accents and capitals."""
    plain = "".join(letter for letter in unicodedata.normalize("NFKD", name) if not unicodedata.combining(letter))
    return re.findall(r"\w+", plain.casefold())


def begins(short, long):
    """Whether each word of the one begins one of the other, in order: "R. Bombarda", "Rua de Bombarda"."""
    rest = iter(long)
    return all(any(word.startswith(start) for word in rest) for start in short)


def are_alike(street, other, least=4):
    """Addresses say "Mill Lane" or "Mill Ln." where the road is called "Mill Ln"."""
    short, long = sorted(map(words, (street, other)), key=lambda some: sum(map(len, some)))
    letters = "".join(short)
    return len(letters) >= least and ("".join(long).startswith(letters) or begins(short, long))


def is_spelling(name, other, least=5):
    """Whether both are one town: "Porto (PT)", "Prto"."""
    a, b = ("".join(words(some)) for some in (name, other))
    alike = sum(block.size for block in SequenceMatcher(None, a, b).get_matching_blocks())
    return are_alike(name, other) or (len(b) >= least and len(a) + len(b) - 2 * alike <= 2)  # a letter


def known_name(piece):
    """That by which its houses are looked for, where the road has none or one that doesn't fit."""
    street = Counter(house.street for houses in piece.houses for house in houses).most_common(1)[0][0]
    goes_on = lambda short, long: all(a == b for a, b in zip(short, long))  # either of the two: "Mill" and "Mill Lane"
    fits = lambda short, long: long and (goes_on(short, long) or begins(short, long) and long[-1].startswith(short[-1]))
    return next((name for name in re.split(r"; *", piece.name) if fits(words(street), words(name))), street)


@dataclass(eq=False)
class District:
    """What lies within a boundary, or else nearer to this city, town or village than to others."""
    name: str
    outline: ogr.Geometry = None
    cities: Counter = field(default_factory=Counter)  # which the addresses there name; "": none

    def __post_init__(self):
        self.prepared = self.outline and self.outline.CreatePreparedGeometry()

    @cached_property
    def usual(self):
        return max(filter(None, self.cities), key=self.cities.get, default=self.name)

    @property
    def is_named(self):
        """Whether people look for its houses by its own name."""
        return bool(self.outline) or not {"", self.name}.isdisjoint(self.cities)

    def city(self, named, towns):
        """That of an address which names this one, or none: a rare spelling counts as the usual one, but another town doesn't."""
        own, most = self.cities[named], self.cities[self.usual]
        is_rare = own < most and own <= max(most / 20, 2)
        return self.usual if not named or (is_rare and named not in towns and is_spelling(named, self.usual)) else named


class Districts:
    def __init__(self, boundaries, settlements, latitude, metres=5000):
        self.boundaries, self.settlements, self.near = Cells(metres, latitude), Cells(metres, latitude), {}
        self.elsewhere = [((0, 0), District("Town"))]
        self.names = {place.name for place in chain(settlements, *(boundaries[level] for level in TOWN_LEVELS))}
        for town in (town for level in TOWN_LEVELS for town in boundaries[level]):
            west, east, south, north = town.outline.GetEnvelope()
            self.boundaries.add(District(town.name, town.outline), [(west, south), (east, north)])
        for thing in settlements:
            if thing.kind != SETTLEMENTS["hamlet"]:
                at = thing.geometry.GetPoint_2D()
                self.settlements.add((at, District(thing.name)), [at])

    def settlements_near(self, cell):
        """Those that may be the nearest to a place in the cell, and where they are."""
        if cell not in self.near:
            rings = next((rings for rings in (1, 2, 4, 8, 16, 32) if self.settlements.around(cell, rings)), 0)
            self.near[cell] = self.settlements.around(cell, 2 * rings + 1) or self.elsewhere
        return self.near[cell]

    def around(self, at):
        spot, cell = point(at), self.boundaries.cell(at)
        bounded = next((district for district in self.boundaries.around(cell, 0) if district.prepared.Contains(spot)), None)
        return bounded or min(self.settlements_near(cell), key=lambda settlement: math.hypot(*offset(at, settlement[0])))[1]

    def apart(self, name, by_district):
        """A town's pieces and its boundary, if it has one; those far from one another are of several towns of that name.

        So are neighbours that have a boundary each."""
        own = lambda district: district.outline if district and district.name == name else None
        towns = []  # the corners of the cells in which their pieces lie, the pieces, and the boundary
        for district, pieces in sorted(by_district.items(), key=lambda item: own(item[0]) is None):
            cells = {self.boundaries.cell(piece.middle) for piece in pieces}
            corners, outline = {(x + i, y + k) for x, y in cells for i in (0, 1) for k in (0, 1)}, own(district)
            near = [town for town in towns if not outline and not corners.isdisjoint(town[0])]
            bounded = [town for town in near if town[2]]
            if bounded:
                area = box(*bounds(pieces))
                nearest = min(bounded, key=lambda town: town[2].Distance(area))
                near, outline = [town for town in near if not town[2] or town is nearest], nearest[2]
            towns = [town for town in towns if not any(town is other for other in near)]
            towns.append((corners.union(*(town[0] for town in near)), [*chain(*(town[1] for town in near)), *pieces], outline))
        return [(pieces, outline) for _, pieces, outline in towns]


class Country:
    """All that the formats are written from."""

    def __init__(self, extract, seed, made_up):
        self.things, self.chance = extract, random.Random(seed)
        self.pieces = cut_roads(extract.roads, extract.barriers)
        if all(piece.for_walkers for piece in self.pieces):
            raise SystemExit("The extract has no roads for cars.")
        close_at_barriers(self.pieces, extract.barriers)
        zone = bounds(self.pieces)
        self.latitude = max(map(abs, zone[1::2]))
        self.country = max(extract.boundaries["2"] or [Town(extract.name, box(*zone))], key=lambda country: country.outline.GetArea())
        self.districts = Districts(extract.boundaries, extract.settlements, self.latitude)
        self.place_houses()
        self.pieces = [part for piece in self.pieces for part in cut_at_houses(piece)]
        self.find_towns()
        self.set_islands_apart()
        self.chance.shuffle(self.pieces)
        self.sort_by_houses()
        self.at_node, self.places = defaultdict(list), {}
        for piece, number in zip(self.pieces, self.chance.sample(range(1, 9 * len(self.pieces)), len(self.pieces))):
            piece.id = number
            for node, at in zip(piece.ends, (piece.points[0], piece.points[-1])):
                self.at_node[node].append(piece)
                self.places[node] = at
        self.node_ids = {node: i + 1 for i, node in enumerate(self.at_node)}
        self.bans, self.signs = self.real_bans(), []
        self.make_up(made_up)

    def place_houses(self, farthest=150):
        """Each on the nearest piece of its street."""
        streets, houses = Cells(farthest, self.latitude), defaultdict(lambda: ([], []))
        for piece in self.pieces:
            if piece.name or piece.tags["highway"] not in WITHOUT_HOUSES:
                streets.add(piece, piece.points)
        districts = [self.districts.around(address.at) for address in self.things.addresses]
        for address, district in zip(self.things.addresses, districts):
            district.cities[address.city] += 1
        towns = self.districts.names.union(district.usual for district in districts)

        def pieces_of(street, near):
            yield near[street]
            yield [piece for name, pieces in near.items() if are_alike(street, name) for piece in pieces]
            yield near[""]

        by_cell = sorted(((streets.cell(address.at), i) for i, address in enumerate(self.things.addresses)))
        for cell, some in groupby(by_cell, key=lambda entry: entry[0]):
            near = defaultdict(list)
            for piece in dict.fromkeys(streets.around(cell)):
                near[piece.name].append(piece)
            for _, i in some:
                address, district = self.things.addresses[i], districts[i]
                for pieces in pieces_of(address.street, near):
                    found = ((nearest_on(piece, address.at), piece) for piece in pieces)
                    (distance, along, side), piece = min(found, key=lambda pair: pair[0], default=((math.inf, 0, 0), None))
                    if distance < farthest:
                        city = district.city(address.city, towns)
                        houses[piece][side].append(House(along, address.number, address.postcode, address.street, city))
                        break
        spellings = {tuple(words(piece.name)): piece.name for piece in self.pieces}
        for piece, own in houses.items():
            # A side has only odd numbers or only even ones: what its first one is. So each house counts on the side of its like.
            odd = sum(1 if house.number % 2 == side else -1 for side in (0, 1) for house in own[side]) > 0
            known = {house.number: house for house in sorted(own[0] + own[1], reverse=True)}.values()  # of 12 and 12A the first
            piece.houses = tuple([house for house in known if house.number % 2 == kind] for kind in (not odd, odd))
            street = known_name(piece)
            piece.tags = {**piece.tags, "name": spellings.get(tuple(words(street)), street)}

    def set_islands_apart(self):
        """Paths that lead to no street are only drawn, as a way that begins there would find none."""
        meeting = defaultdict(list)
        for piece in self.pieces:
            for node in piece.ends:
                meeting[node].append(piece)
        waiting = [node for piece in self.pieces if not piece.for_walkers for node in piece.ends]
        reached = set(waiting)
        while waiting:
            new = {node for piece in meeting[waiting.pop()] for node in piece.ends} - reached
            reached |= new
            waiting += new
        is_island = lambda piece: piece.nodes[0] not in reached and not any(piece.houses)
        self.things.lines += [Thing(Kind(piece.kind.layer, None, 0, 0), piece.name, bytes(line(piece.points).ExportToWkb()))
                              for piece in filter(is_island, self.pieces)]
        self.pieces = list(filterfalse(is_island, self.pieces))

    def find_towns(self):
        """A street is listed in the town of its houses, and in that of the boundary around it."""
        streets = defaultdict(lambda: defaultdict(list))
        for piece in self.pieces:
            if piece.name:
                district = self.districts.around(piece.middle)
                names = [city for city, _ in Counter(house.city for side in piece.houses for house in side).most_common()] or [district.usual]
                if district.is_named:
                    names.append(district.name)
                piece.towns = (list(dict.fromkeys(names)) * 2)[:2]
                for name in piece.towns:
                    streets[name][district].append(piece)
        outlines, settlements = defaultdict(list), defaultdict(list)
        for town in (town for level in TOWN_LEVELS for town in self.things.boundaries[level]):
            outlines[town.name].append(town.outline)
        for place in self.things.settlements:
            settlements[place.name].append(place.geometry)
        self.towns, self.towns_called = [], defaultdict(list)
        for name, by_district in (streets or {"Town": {None: self.pieces}}).items():
            for pieces, outline in self.districts.apart(name, by_district):
                area = box(*bounds(pieces, 1e-6))
                spot = min(settlements[name], key=area.Distance, default=None)
                if spot is not None and area.Distance(spot) < VILLAGE_REACH:  # it may lie outside of the streets that count to it
                    west, east, south, north = area.Union(spot.Buffer(0.001)).GetEnvelope()
                    area = box(west, south, east, north)
                outline = outline or next((outline for outline in outlines[name] if outline.Intersects(area)), area)
                town = Town(name, outline, len(self.towns) + 3)  # 1 and 2 are the country and its one region
                self.towns.append(town)
                self.towns_called[name].append(town)
                for piece in pieces:
                    piece.towns = tuple(town.number if own == name else own for own in piece.towns)

    def sort_by_houses(self):
        """The first piece of a street that may have a house gets it; of two alike the one nearer to where the street has its houses."""
        places = defaultdict(list)
        for piece in self.pieces:
            places[piece.name, piece.towns] += [piece.middle] * sum(map(len, piece.houses))
        centres = {street: tuple(map(median, zip(*some))) for street, some in places.items() if some}

        def off_centre(piece):
            return any(piece.houses) and math.hypot(*offset(piece.middle, centres[piece.name, piece.towns]))

        self.pieces.sort(key=lambda piece: (not any(piece.houses), spread_of_numbers(piece), off_centre(piece)))

    def town_of(self, settlement):
        """The number of that whose streets lie around it."""
        around = self.districts.around(settlement.geometry.GetPoint_2D())
        towns = self.towns_called[settlement.name] or self.towns_called[around.usual]
        return min(towns, key=lambda town: town.outline.Distance(settlement.geometry)).number if towns else None

    def turns(self, node):
        """By car."""
        pieces = [piece for piece in self.at_node.get(node, []) if not piece.for_walkers]
        return [Turn(a, node, b) for a in pieces for b in pieces if a is not b and a.may_leave(a.far_end(node)) and b.may_leave(node)]

    def real_bans(self):
        return [turn for only, source, via, target in self.things.restrictions for turn in self.turns(via)
                if turn.source.way == source and (turn.target.way == target) != only]

    def make_up(self, count):
        junctions = [node for node, pieces in self.at_node.items() if len(pieces) > 2 and len(self.turns(node)) > 4]
        chosen = self.chance.sample(junctions, min(count, len(junctions)))
        self.bans = list(dict.fromkeys(self.bans + [self.chance.choice(self.turns(node)) for node in chosen]))
        if count:
            self.signs = [turn for node in junctions for turn in self.turns(node) if turn.source.kind.navteq < 5]
            for number, piece in enumerate((piece for piece in self.pieces if piece.kind.navteq < 4), 1):
                piece.tmc = f"+409P{number % 50 + 1:05}"

    def level(self, node):
        levels = {piece.level for piece in self.at_node[node]}
        return levels.pop() if len(levels) == 1 else 0


class Part:
    """The roads of one map, and what lies on them."""

    def __init__(self, country, name, number, pieces):
        self.name, self.number, self.pieces, self.zone = name, number, pieces, bounds(pieces)
        self.title = re.sub(r"\W+", "-", country.country.name) if name == "map" else name  # of the map's file
        own = set(pieces)
        self.bans, self.signs = ([turn for turn in turns if turn.source in own and turn.target in own] for turns in (country.bans, country.signs))
        self.nodes = list(dict.fromkeys(node for piece in pieces for node in piece.ends))
        self.border = {node for node in self.nodes if not own.issuperset(country.at_node[node])}
        self.outline = country.country.outline
        if self.border:
            west, south, east, north = self.zone
            far = north if name == "north" else south
            self.outline = polygon([(west, far)] + sorted(country.places[node] for node in self.border) + [(east, far)])


def destination(turn):
    return turn.target.name or "Centre"


# ---- Writing ----

def write_table(path, kind, columns, rows):
    """`columns`: "ID NAME:80", numbers unless they have a width. With a kind of geometry each row begins with one."""
    path.parent.mkdir(parents=True, exist_ok=True)
    for stale in path.parent.glob(path.name + ".*"):
        stale.unlink()
    file = ogr.GetDriverByName("ESRI Shapefile").CreateDataSource(f"{path}.shp")
    layer = file.CreateLayer(path.name, geom_type=kind or ogr.wkbNone, options=["ENCODING=UTF-8"])
    names, widths = zip(*((name, int(width or 0)) for name, _, width in (column.partition(":") for column in columns.split())))
    for name, width in zip(names, widths):
        column = ogr.FieldDefn(name, ogr.OFTString if width else ogr.OFTInteger64)
        column.SetWidth(width or 15)
        layer.CreateField(column)
    for row in rows:
        feature = ogr.Feature(layer.GetLayerDefn())
        if kind:
            feature.SetGeometry(row[0])
        for i, (value, width) in enumerate(zip(row[bool(kind):], widths)):  # a longer text would widen its column
            feature.SetField(i, value.encode()[:width].decode(errors="ignore") if width else int(value))
        layer.CreateFeature(feature)


POINTS, LINE, POLYGON = ogr.wkbPoint, ogr.wkbLineString, ogr.wkbPolygon


def spread(folder, name, kind, columns, rows):
    """Over two folders, as deliveries are."""
    rows = list(rows)
    for sub, half in (("1", rows[:len(rows) // 2]), ("2", rows[len(rows) // 2:])):
        write_table(folder / sub / name, kind, columns, half)


def write_job(folder, part, extension, format_name, sources):
    west, south, east, north = part.zone
    (folder / "version.ini").write_text(f"serieId=1\nnombre_fecha={EDITION}\nversion_mpvf=26\nmaps_path=sources\ndescripcion=%1\n")
    (folder / f"{part.name}.{extension}").write_text(
        f"nom_mapa={part.title}_\ndescripcion=Data: OpenStreetMap contributors\ncfgPath={format_name}/\ninternationalId={part.number}\n"
        # Country roads belong to the main ones, along which a long way is looked for.
        f"Keyboard=ABCDEFGHIJKLMNOPQRSTUVWXYZ\ncodepage=65001\ncapasRed1={ROADS['unclassified'].layer}\nlat1={south:.5f}\nlon1={west:.5f}\nlat2={north:.5f}\nlon2={east:.5f}\n"
        + "".join(f"src{i}={source}\n" for i, source in enumerate(sources, 1)))


def write_mp(country, part, folder):
    things, region = country.things, country.country.name
    pairs = lambda points: ",".join(f"({at[1]:.7f},{at[0]:.7f})" for at in points)
    label = lambda name: re.sub(r"[\[\];~]", " ", name)
    text = []

    def section(name, *lines):
        text.append("\n".join((f"[{name}]", *filter(None, lines), "[END]\n")))

    section("IMG ID", "ID=1", f"Name={region}", "CodePage=65001")
    section("Countries", f"Country1={region}")
    section("Regions", f"Region1={region}", "CountryIdx1=1")
    section("Cities", *(f"City{town.number}={label(town.name)}\nRegionIdx{town.number}=1" for town in country.towns))
    for piece in part.pieces:
        step = -1 if piece.oneway < 0 else 1
        (left, right), (first, last) = [piece.numbers(side)[::step] for side in (0, 1)][::step], piece.ends[::step]
        speed_class = sum(speed(piece) > kmh for kmh in (15, 30, 48, 64, 82, 100, 118))
        section("POLYLINE", f"Type={0x0C if piece.roundabout else piece.kind.mp:#x}", piece.name and f"Label={label(piece.name)}",
                any(piece.towns) and f"CityIdx={piece.towns[0]}", f"RoadID={piece.id}",
                f"RouteParam={speed_class},{5 - piece.kind.navteq},{abs(piece.oneway)},{int(piece.toll)},0,0,0,0,0,0,0,0",
                f"Data0={pairs(piece.points[::step])}", f"Nod1=0,{country.node_ids[first]},0",
                f"Nod2={len(piece.points) - 1},{country.node_ids[last]},0",
                any(piece.houses) and "Numbers1=0,B,{},{},B,{},{}".format(*left, *right))
    for source, node, target in part.bans:
        nodes = ",".join(str(country.node_ids[n]) for n in (source.far_end(node), node, target.far_end(node)))
        section("Restrict", f"Nod={country.node_ids[node]}", f"TraffPoints={nodes}", f"TraffRoads={source.id},{target.id}")
    for thing in (thing for thing in things.lines if thing.kind.mp):
        section("POLYLINE", f"Type={thing.kind.mp:#x}", f"Label={label(thing.name)}", f"Data0={pairs(thing.geometry.GetPoints())}")
    for thing in things.areas + [Thing(Kind(0, 0x1E, 0, 0), "", country.country.outline.ExportToWkb())]:
        for shape in ogr.ForceToMultiPolygon(thing.geometry):
            section("POLYGON" if thing.kind.layer else "POLYLINE", f"Type={thing.kind.mp:#x}", f"Label={label(thing.name)}",
                    f"Data0={pairs(shape.GetGeometryRef(0).GetPoints())}")
    for thing in things.places + things.settlements:
        town = thing.kind in SETTLEMENTS.values() and country.town_of(thing)
        section("POI", f"Type={thing.kind.mp:#x}", f"Label={label(thing.name)}", town and f"City=Y\nCityIdx={town}",
                f"Data0={pairs(thing.geometry.GetPoints())}")
    (folder / "sources/map").mkdir(parents=True, exist_ok=True)
    (folder / "sources/map/map.mp").write_text("\n".join(text), encoding="utf-8")
    write_job(folder, part, "creator", "MP", ["map"])


def write_shp(country, part, folder):
    things, home = country.things, folder / "sources" / part.name
    spread(home, "roads", LINE,
           "ID NAME:80 LAYER SPEED ONEWAY TOLL ROUNDABOUT RAMP TUNNEL L_FROM L_TO R_FROM R_TO L_TOWN R_TOWN L_POSTCODE:10 R_POSTCODE:10 TMC:10",
           ((line(p.points), p.id, p.name, p.kind.layer, speed_limit(p), p.oneway, p.toll, p.roundabout, p.ramp, p.tunnel, *p.numbers(0),
             *p.numbers(1), *p.towns, p.postcode(0), p.postcode(1), p.tmc) for p in part.pieces))
    spread(home, "bans", None, "FROM_ID TO_ID", ((turn.source.id, turn.target.id) for turn in part.bans))
    write_table(home / "1/countries", POLYGON, "ID NAME:80", [(country.country.outline, 1, country.country.name)])
    write_table(home / "1/towns", POLYGON, "ID PARENT NAME:80", ((t.outline, t.number, 1, t.name) for t in country.towns))
    for name, kind, some in (("settlements", POINTS, things.settlements), ("places", POINTS, things.places), ("areas", POLYGON, things.areas),
                             ("lines", LINE, things.lines)):
        spread(home, name, kind, "NAME:80 LAYER", ((thing.geometry, thing.name, thing.kind.layer) for thing in some))
    write_job(folder, part, "creator", "SHP", [f"{part.name}/1", f"{part.name}/2"])


def speed_category(piece):
    taken_off = 20 if piece.for_walkers and piece.kind.kmh > 10 else 0  # by the map factory, in streets of the last class
    return 1 + sum(speed(piece) + taken_off <= kmh for kmh in (130, 100, 90, 70, 50, 30, 10))


def write_navteq(country, part, folder):
    things, home, land = country.things, folder / "sources" / part.name, country.country
    link, area = (lambda piece: 500_000_000 + piece.id), (lambda town: 20_000_000 + town if town else 0)
    flag = "NY".__getitem__
    spread(home, "Streets", LINE,
           "LINK_ID ST_NAME:80 ST_NM_BASE:80 ST_TYP_BEF:5 ST_TYP_AFT:5 FUNC_CLASS:1 SPEED_CAT:1 FR_SPD_LIM TO_SPD_LIM DIR_TRAVEL:1 TOLLWAY:1 "
           "ROUNDABOUT:1 RAMP:1 TUNNEL:1 CONTRACC:1 URBAN:1 AR_AUTO:1 AR_TRAFF:1 AR_PEDEST:1 PAVED:1 DIVIDER:1 L_REFADDR L_NREFADDR R_REFADDR "
           "R_NREFADDR L_AREA_ID R_AREA_ID L_POSTCODE:10 R_POSTCODE:10",
           ((line(p.points), link(p), p.name, p.name, "", "", str(p.kind.navteq), str(speed_category(p)),
             speed_limit(p), 0, "BFT"[p.oneway], flag(p.toll), flag(p.roundabout), flag(p.ramp), flag(p.tunnel),
             flag(p.kind.layer == 0), flag(p.kind.layer > 4), flag(not p.for_walkers), *"YY", flag(p.kind != TRACK), "N", *p.numbers(0), *p.numbers(1),
             *map(area, p.towns), p.postcode(0), p.postcode(1)) for p in part.pieces))
    spread(home, "Zlevels", None, "LINK_ID POINT_NUM NODE_ID Z_LEVEL",
           ((link(p), number, country.node_ids[node], country.level(node)) for p in part.pieces for number, node in zip((1, len(p.points)), p.ends)))
    spread(home, "Cdms", None, "LINK_ID COND_ID COND_TYPE",
           [(link(turn.source), i, 7) for i, turn in enumerate(part.bans, 1)] + [(link(p), link(p), 12) for p in part.pieces if p.toll])
    spread(home, "Rdms", None, "LINK_ID COND_ID MAN_LINKID SEQ_NUMBER", ((link(t.source), i, link(t.target), 1) for i, t in enumerate(part.bans, 1)))
    spread(home, "Signs", None, "SRC_LINKID DST_LINKID SIGN_ID SEQ_NUM EXIT_NUM:5 BR_RTEID:20 SIGN_TXTTP:1 SIGN_TEXT:80 TOW_RTEID:20",
           ((link(t.source), link(t.target), i, 1, "", "", "T", destination(t), "") for i, t in enumerate(part.signs, 1)))
    spread(home, "Traffic", None, "LINK_ID TRAFFIC_CD:10", ((link(p), p.tmc) for p in part.pieces if p.tmc))

    levels = [[Town(land.name, land.outline, 1)], [Town(land.name, land.outline, 2)], country.towns, [], []]
    write_table(home / "1/MtdArea", None, "AREA_ID AREA_NAME:80 LANG_CODE:3 AREA_TYPE:1 ADMIN_LVL AREACODE_1 AREACODE_2 AREACODE_3",
                ((area(town.number), town.name, "ENG", "B", level, 10, 1, town.number) for level, towns in enumerate(levels, 1) for town in towns))
    for level, towns in enumerate(levels, 1):
        write_table(home / f"1/AdminBndy{level}", POLYGON, "AREA_ID POLYGON_NM:80", ((town.outline, area(town.number), town.name) for town in towns))
    write_table(home / "1/CartoCountry", POLYGON, "POLYGON_NM:80", [(part.outline, land.name)])
    spread(home, "NamedPlc", POINTS, "LINK_ID POI_ID POI_NAME:80 POPULATION CAPITAL:1",
           ((t.geometry, 0, i, t.name, t.kind.navteq, "") for i, t in enumerate(things.settlements, 1)))
    spread(home, "TravDest", POINTS, "POI_NAME:80 POI_NMTYPE:1 FAC_TYPE", ((t.geometry, t.name, "B", t.kind.navteq) for t in things.places))
    for name, kind, some in (("WaterPoly", POLYGON, [t for t in things.areas if t.kind == WATER]),
                             ("LandUseA", POLYGON, [t for t in things.areas if t.kind not in (WATER, BUILDING)]),
                             ("WaterSeg", LINE, [t for t in things.lines if t.kind == RIVER]),
                             ("RailRds", LINE, [t for t in things.lines if t.kind == RAILWAY])):
        spread(home, name, kind, "POLYGON_NM:80 FEAT_COD", ((t.geometry, t.name, t.kind.navteq) for t in some))
    write_job(folder, part, "nq_creator", "Navteq", [f"{part.name}/1", f"{part.name}/2"])


def write_teleatlas(country, part, folder):
    things, home, land = country.things, folder / "sources" / part.name, country.country
    element, junction = (lambda piece: 14380000000000 + piece.id), (lambda node: 14380200000000 + country.node_ids[node])
    area = lambda town: 14380400000000 + town
    table = lambda name, *rest: spread(home, f"osm_______{name}", *rest)
    form = lambda p: 4 if p.roundabout else 10 if p.ramp else 1 if p.kind.layer == 0 else 3

    table("nw", LINE, "ID FEATTYP F_JNCTID T_JNCTID PJ METERS:12 FRC NET2CLASS NAME:80 SHIELDNUM:20 FOW BACKRD TOLLRD:2 ONEWAY:2 KPH LANES F_ELEV "
          "T_ELEV PARTSTRUC",
          ((line(p.points), element(p), 4110, *map(junction, p.ends), 0, f"{p.metres:.2f}", p.kind.layer, p.kind.navteq - 1, p.name, "", form(p), p.kind == TRACK,
            "B" * p.toll, "N" if p.for_walkers else ("", "FT", "TF")[p.oneway], speed(p), min(leading_number(p.tags.get("lanes", "")), 7), *map(country.level, p.ends), p.tunnel)
           for p in part.pieces))
    table("jc", POINTS, "ID FEATTYP JNCTTYP", ((point(country.places[n]), junction(n), 4120, 4 * (n in part.border)) for n in part.nodes))
    for name, path, turns, feature_type in (("mn", "mp", part.bans, 2103), ("sg", "sp", part.signs, 2128), ("ln", "lp", part.signs, 9860)):
        table(name, POINTS, "ID FEATTYP JNCTID BIFTYP FROMTO:5",
              ((point(country.places[t.node]), i, feature_type, junction(t.node), 0, f"{1 + t.target.id % 2}/1") for i, t in enumerate(turns, 1)))
        table(path, None, "ID SEQNR TRPELID", ((i, step, element(p)) for i, t in enumerate(turns, 1) for step, p in ((1, t.source), (2, t.target))))
    table("si", None, "ID SEQNR DESTSEQ INFOTYP:2 RNPART TXTCONT:80", ((i, 1, 1, "9D", 0, destination(t)) for i, t in enumerate(part.signs, 1)))
    with_lanes = list(dict.fromkeys(turn.source for turn in part.signs))
    table("ll", None, "ID DIVIDERTYP VALIDITY:8", ((element(p), 1, "R10") for p in with_lanes))
    table("ld", None, "ID DIRECTION VALIDITY:8", ((element(p), arrows, lanes) for p in with_lanes for arrows, lanes in ((1, "R11"), (4, "R10"))))
    table("lf", None, "ID VT DFLANE VALIDITY:8", ((element(p), 0, 1, "R11") for p in with_lanes))
    table("sr", None, "ID SPEED SPEEDTYP", ((element(p), limit, 1) for p in part.pieces if (limit := speed_limit(p))))
    table("rd", None, "ID RDSTMC:10", ((element(p), p.tmc) for p in part.pieces if p.tmc))
    streets = [piece for piece in part.pieces if any(piece.towns)]
    table("gc", None, "ID FULLNAME:80 NAME:80 NAMEPREFIX:5 L_F_ADD L_T_ADD R_F_ADD R_T_ADD L_PC:10 R_PC:10",
          ((element(p), p.name, p.name, "", *p.numbers(0), *p.numbers(1), p.postcode(0), p.postcode(1)) for p in streets))
    table("ta", None, "ID AREID ARETYP SOL", ((element(p), area(town), 1119, side) for p in streets for side, town in enumerate(p.towns, 1)))

    names = "ID NAME:80 NAMELC:3 ORDER00:3"
    table("a0", POLYGON, names, [(land.outline, area(1), land.name, "ENG", "OSM")])
    table("a1", POLYGON, names + " ORDER01:3", [(land.outline, area(2), land.name, "ENG", "OSM", "1")])
    table("a8", POLYGON, names + " ORDER01:3 ORDER08:8 CITYCENTER", ((t.outline, area(t.number), t.name, "ENG", "OSM", "1", str(t.number), 0) for t in country.towns))
    table("sm", POINTS, "ID NAME:80 DISPCLASS BUAID ARNAMELC:3 AXID AXNAME:80 ADMINCLASS POSTCODE:10",
          ((t.geometry, i, t.name, t.kind.teleatlas, 0, "ENG", 0, "", 8, "") for i, t in enumerate(things.settlements, 1)))
    for name, kind, some in (("pi", POINTS, things.places), ("wa", POLYGON, [t for t in things.areas if t.kind == WATER]),
                             ("lu", POLYGON, [t for t in things.areas if t.kind != WATER]), ("wl", LINE, [t for t in things.lines if t.kind == RIVER]),
                             ("rr", LINE, [t for t in things.lines if t.kind == RAILWAY])):
        table(name, kind, "ID NAME:80 FEATTYP", ((t.geometry, i, t.name, t.kind.teleatlas) for i, t in enumerate(some, 1)))
    write_job(folder, part, "ta_creator", "TeleAtlas", [part.name])


def write_osm(country, part, folder):
    """The same roads and bans, for another router."""
    nodes = {node: at for piece in part.pieces for node, at in zip(piece.nodes, piece.points)}
    ids = {node: i for i, node in enumerate(nodes, 1)}  # a router may take memory for all up to the highest
    tags = lambda **pairs: "".join(f"<tag k='{key}' v={quoteattr(value)}/>" for key, value in pairs.items())
    text = ["<?xml version='1.0' encoding='UTF-8'?>", "<osm version='0.6'>"]
    text += [f"<node id='{ids[node]}' lon='{x:.7f}' lat='{y:.7f}'/>" for node, (x, y) in nodes.items()]
    for p in sorted(part.pieces, key=lambda piece: piece.id):
        refs = "".join(f"<nd ref='{ids[node]}'/>" for node in p.nodes)
        kind = "path" if p.for_walkers else "unclassified" if p.kind == TRACK else p.tags["highway"]
        text.append(f"<way id='{p.id}'>{refs}{tags(highway=kind, oneway=('no', 'yes', '-1')[p.oneway])}</way>")
    for i, turn in enumerate(part.bans, 1):
        text.append(f"<relation id='{i}'><member type='way' ref='{turn.source.id}' role='from'/><member type='node' ref='{ids[turn.node]}' role='via'/>"
                    f"<member type='way' ref='{turn.target.id}' role='to'/>{tags(type='restriction', restriction='no_left_turn')}</relation>")
    (folder / "roads.osm").write_text("\n".join(text + ["</osm>\n"]), encoding="utf-8")


def write_halves(country, write, folder, batch_extension):
    middle = sorted(piece.points[0][1] for piece in country.pieces)[len(country.pieces) // 2]
    for number, name in ((2, "north"), (3, "south")):
        write(country, Part(country, name, number, [p for p in country.pieces if (p.points[0][1] > middle) == (name == "north")]), folder)
    (folder / f"halves.{batch_extension}").write_text("map1=north\nmap2=south\n")
    (folder / "halves.creatorX").write_text(f"path=output_{EDITION}/\nlinkA1=north.vmap\nlinkB1=south.vmap\n")


WRITERS = {"mp": write_mp, "shp": write_shp, "navteq": write_navteq, "teleatlas": write_teleatlas, "osm": write_osm}
BATCHES = {"navteq": "nq_creatorB", "teleatlas": "ta_creatorB"}


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("extract", type=Path, help="an .osm or .osm.pbf file")
    parser.add_argument("folder", type=Path)
    parser.add_argument("--formats", nargs="+", choices=WRITERS, default=list(WRITERS))
    parser.add_argument("--made-up", type=int, default=0, metavar="N", help="for tests: add N turn bans, and signs, lanes and traffic codes")
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--halves", action="store_true", help="for Navteq and TeleAtlas also two neighbouring maps, their batch and their link")
    options = parser.parse_args()
    country = Country(Extract(options.extract), options.seed, options.made_up)
    for name in options.formats:
        folder = options.folder / name
        folder.mkdir(parents=True, exist_ok=True)
        WRITERS[name](country, Part(country, "map", 1, country.pieces), folder)
        if options.halves and name in BATCHES:
            write_halves(country, WRITERS[name], folder, BATCHES[name])
    print(f"Wrote the sources of a map (pieces of road: {len(country.pieces)}, towns: {len(country.towns)}):",
          *(options.folder / name for name in options.formats))


if __name__ == "__main__":
    main()
