#pragma once
#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

/* The contract between the program (the host) and its map plug-ins; plain C.
 *
 * A plug-in is a shared library, "VarnoPlugIn_NAME.so", that defines some of the entry points declared at the
 * end. No object, allocator or string type crosses the boundary. Records are packed and belong to who made
 * them; pointers in them are valid during the call only. A record's `size` tells which trailing fields exist:
 * ask VARNO_HAS before reading one. A callback takes the record that it was found in as its first argument.
 * Texts end in a zero and are in the plug-in's code page. An entry point that fails answers false and gives
 * its reason to `err`. Calls for different open objects may come from several threads at once. In C++ a new
 * record has its size and defaults; in C its maker writes them. */

#ifdef __cplusplus
#define VARNO_INIT(...) = __VA_ARGS__
extern "C" {
#else
#define VARNO_INIT(...)
#endif

#define VARNO_EXPORT __attribute__((visibility("default")))

/* The size of a record that ends with `field`, and whether `*record` is that long. */
#define VARNO_SIZE_THROUGH(Type, field) (offsetof(Type, field) + sizeof(((Type*)0)->field))
#define VARNO_HAS(record, Type, field) ((record)->size >= (int32_t)VARNO_SIZE_THROUGH(Type, field))

enum { PLUGIN_OldestVersion = 4, PLUGIN_Version = 5, PLUGIN_CodePageUtf8 = 65001 };

/* The codes of VarnoPlugIn_GetTipoArchivos: a kind, plus PLUGIN_TYPE_Writable for a type that can be saved.
 */
enum {
    PLUGIN_TYPE_Raster = 1,
    PLUGIN_TYPE_CalibratedMap = 2,
    PLUGIN_TYPE_Elevation = 3,
    PLUGIN_TYPE_VectorMap = 6,
    PLUGIN_TYPE_Track = 8,
    PLUGIN_TYPE_Waypoints = 9,
    PLUGIN_TYPE_Protocol = 10,
    PLUGIN_TYPE_FastVectorMap = 11,
    PLUGIN_TYPE_RemoteElevation = 12,
    PLUGIN_TYPE_Writable = 1000
};

#pragma pack(push, 1)

/* ---- Channels ---- */

/* Carries a text to the host. Each call replaces the whole text, which is never null. */
typedef struct TStringPlugIn {
    int (*FuncCallbackSetString)(struct TStringPlugIn* self, const char* text) VARNO_INIT(NULL);
    void* hostString VARNO_INIT(NULL);
} TStringPlugIn;

enum {
    PLUGIN_PROGRESS_Start = 1,    /* value: the number of steps */
    PLUGIN_PROGRESS_Advance = 2,  /* value: steps done since the last call */
    PLUGIN_PROGRESS_Text = 3,     /* value: a const char* */
    PLUGIN_PROGRESS_Cancelled = 4 /* answers nonzero when the user wants to stop */
};
#define PLUGIN_PROGRESS_MAGIC 0xABCD1234u

/* Progress and cancelling. Entry points may be given null for it. */
typedef struct TMonitorProcessPlugIn2 {
    uint32_t magic VARNO_INIT(PLUGIN_PROGRESS_MAGIC);
    int32_t size VARNO_INIT(sizeof(TMonitorProcessPlugIn2));
    void* hostMonitor VARNO_INIT(NULL);
    int (*FuncMonitor)(struct TMonitorProcessPlugIn2* self, int code, intptr_t value) VARNO_INIT(NULL);
} TMonitorProcessPlugIn2;

typedef struct TLoginPlugIn {
    int32_t size VARNO_INIT(sizeof(TLoginPlugIn));
    const char* user VARNO_INIT("");
    const char* password VARNO_INIT("");
    const char* reservedText VARNO_INIT("");
    int32_t reserved VARNO_INIT(0);
} TLoginPlugIn;

/* Messages to the program. With this tag, `data` is a device's network address as a text. */
#define PLUGIN_TAG_DISCOVERY "BonjourVarno"
enum { PLUGIN_DISCOVERY_Appeared = 1, PLUGIN_DISCOVERY_Gone = 3 };
typedef int (*TMainCallbackPlugIn)(const char* tag, void* context, int code, void* data);

/* ---- The host's HTTP client ---- */

enum { PLUGIN_ReplyTextSize = 100 };

typedef struct TInternetPlugInData {
    int32_t size VARNO_INIT(sizeof(TInternetPlugInData));
    int32_t toFile VARNO_INIT(0); /* nonzero: into `file`; 0: into `buffer` */
    const char* url VARNO_INIT(NULL);
    TMonitorProcessPlugIn2* monitor VARNO_INIT(NULL);
    const char* file VARNO_INIT(NULL);
    char* buffer VARNO_INIT(NULL); /* holds capacity + 1 bytes */
    int32_t capacity VARNO_INIT(0);
    char suggestedName[PLUGIN_ReplyTextSize] VARNO_INIT({}); /* out, for a file */
    char contentType[PLUGIN_ReplyTextSize] VARNO_INIT({});   /* out, for a file */
    char error[PLUGIN_ReplyTextSize] VARNO_INIT({}); /* out; names the HTTP status, if there was one */
    const char* userAgent VARNO_INIT(NULL);          /* null or empty: the host's own */
} TInternetPlugInData;

typedef struct TInternetPlugIn {
    int32_t size VARNO_INIT(sizeof(TInternetPlugIn));
    int (*Download)(void* context, TInternetPlugInData* request) VARNO_INIT(NULL); /* nonzero: success */
    void* context VARNO_INIT(NULL);
} TInternetPlugIn;

/* ---- Raster maps ----
 * Palette entries are red * 65536 + green * 256 + blue. Pixels of 24 and 32 bits lie blue first, and rows are
 * padded to 32 bits. A negative height says that the first row is the top one. */

enum { PLUGIN_PlaceRequest = 10 }; /* the first word behind TDatosDibPlugIn::placeRequest */

/* One open raster map. */
typedef struct TDatosDibPlugIn {
    int32_t size VARNO_INIT(sizeof(TDatosDibPlugIn));
    void* handle VARNO_INIT(NULL); /* the plug-in's */
    int32_t width VARNO_INIT(0);
    int32_t height VARNO_INIT(0);
    uint8_t readWhole VARNO_INIT(0); /* the plug-in asks for one read in place of cells */
    int32_t plugInIndex VARNO_INIT(-1);
    int32_t bitsPerPixel VARNO_INIT(0);
    TStringPlugIn* optionLines VARNO_INIT(NULL); /* while opening: "key=value\r\n" for the host's cache */
    void* placeRequest VARNO_INIT(NULL);         /* during VarnoPlugIn_GetLocalizacion */
    TInternetPlugIn* internet VARNO_INIT(NULL);  /* lives as long as the open map */
    void* commandContext VARNO_INIT(NULL);
    int (*EvOnExecCommand)(struct TDatosDibPlugIn* self, int command, const char* parameter) VARNO_INIT(NULL);
    const char* options VARNO_INIT(NULL); /* while opening: the caller's words, such as "/nobits" */
    void* reserved VARNO_INIT(NULL);
    TMonitorProcessPlugIn2* monitor VARNO_INIT(NULL); /* while opening */
} TDatosDibPlugIn;

enum { PLUGIN_ZONE_Failed = 0, PLUGIN_ZONE_Delivered = 1, PLUGIN_ZONE_NoImage = 2 };
enum { PLUGIN_LAYOUT_Default = 321, PLUGIN_LAYOUT_565 = 565 };
enum { PLUGIN_ZoneFileSize = 512 };

/* The picture of one zone. The plug-in describes it, calls CallbackCreateDIB and fills `pixels`; or it names
 * an image file in `file`, which then is the host's. */
typedef struct TDatosZonaPlugIn {
    int32_t size VARNO_INIT(sizeof(TDatosZonaPlugIn));
    void* hostBitmap VARNO_INIT(NULL);
    int (*CallbackCreateDIB)(struct TDatosZonaPlugIn* self) VARNO_INIT(NULL);
    int32_t width VARNO_INIT(0);
    int32_t height VARNO_INIT(0); /* -1 with a file: its rows run the other way */
    int32_t bitsPerPixel VARNO_INIT(0);
    int32_t coloursOrLayout VARNO_INIT(0); /* up to 8 bits: the palette's size; above 15: a PLUGIN_LAYOUT_ */
    const uint32_t* palette VARNO_INIT(NULL);
    uint8_t* pixels VARNO_INIT(NULL); /* out; null when there is no memory */
    float value VARNO_INIT(-1);       /* handed to the host's caller */
    int32_t rowBytes VARNO_INIT(-1);  /* out */
    char file[PLUGIN_ZoneFileSize] VARNO_INIT({});
    int32_t reserved VARNO_INIT(0);
    uint8_t callerFlag VARNO_INIT(0); /* nonzero: only colours that the picture has, none mixed of several */
} TDatosZonaPlugIn;

/* One raster file that is being written. */
typedef struct TDatosSaveDibPlugIn {
    int32_t size VARNO_INIT(sizeof(TDatosSaveDibPlugIn));
    int32_t plugInIndex VARNO_INIT(-1);
    int32_t width VARNO_INIT(0);
    int32_t height VARNO_INIT(0);
    int32_t bitsPerPixel VARNO_INIT(0);
    int32_t colours VARNO_INIT(0);
    const uint32_t* palette VARNO_INIT(NULL);
    int32_t firstValue VARNO_INIT(0); /* in and out, between the host's caller and the plug-in */
    int32_t secondValue VARNO_INIT(0);
    int32_t wantedBitsPerPixel VARNO_INIT(0); /* in: the source's; out: what the rows are converted to */
    int32_t wantedRowOrder VARNO_INIT(0);     /* out; positive: bottom row first */
    int32_t resultFlag VARNO_INIT(0);         /* out, for the host's caller */
    float callerValue VARNO_INIT(0);
    const char* calibration VARNO_INIT(NULL);
    void* handle VARNO_INIT(NULL); /* the plug-in's */
} TDatosSaveDibPlugIn;

/* The next rows of a raster file. */
typedef struct TLinesPlugIn {
    int32_t unused VARNO_INIT(0);
    int32_t width VARNO_INIT(0);
    int32_t rows VARNO_INIT(0); /* its absolute value counts */
    int32_t bitsPerPixel VARNO_INIT(0);
    int32_t reserved[2] VARNO_INIT({});
    uint8_t* pixels VARNO_INIT(NULL);
} TLinesPlugIn;

/* ---- Elevation ---- */

typedef struct TDemPlugIn {
    TStringPlugIn* header VARNO_INIT(NULL);     /* as a BIL's ".hdr" */
    TStringPlugIn* projection VARNO_INIT(NULL); /* as its ".prj" */
    char* data VARNO_INIT(NULL);                /* out: from new_char_len; the host's, also after a failure */
    char* (*new_char_len)(int bytes)VARNO_INIT(NULL);
} TDemPlugIn;

/* What a download shall cover. */
typedef struct TGeoRectPlugInData {
    uint8_t area[36] VARNO_INIT({});
    double longitude VARNO_INIT(0);
    double latitude VARNO_INIT(0);
    uint8_t reserved[8] VARNO_INIT({});
    int32_t downloadNumber VARNO_INIT(0); /* the setting Num_Map_Download */
} TGeoRectPlugInData;

/* ---- Tracks and waypoints ---- */

typedef struct TDataHeaderPlugIn {
    int32_t size VARNO_INIT(sizeof(TDataHeaderPlugIn));
    int32_t reserved1 VARNO_INIT(0);
    int32_t pointCount VARNO_INIT(-1); /* -1: unknown */
    int32_t trackNumber VARNO_INIT(0); /* in a device's list of tracks */
    int32_t duration VARNO_INIT(0);    /* ... in seconds */
    const char* name VARNO_INIT(NULL); /* among route points, another name starts another route */
    const char* secondText VARNO_INIT(NULL);
    uint8_t reserved3[8] VARNO_INIT({});
    const char* thirdText VARNO_INIT(NULL);
    const char* sport VARNO_INIT(NULL); /* "cycling"; may first come with the last point */
    uint8_t reserved4[20] VARNO_INIT({});
} TDataHeaderPlugIn;

/* One point, in degrees of WGS84 and metres. A value that isn't known is 0. Latitude and longitude of a
   track's point are NaN when there is no receiver, as on a treadmill. */
typedef struct TDataPointPlugIn {
    int32_t size VARNO_INIT(sizeof(TDataPointPlugIn));
    int32_t reserved1 VARNO_INIT(0);
    double longitude VARNO_INIT(0);
    double latitude VARNO_INIT(0);
    double altitude VARNO_INIT(0);
    double secondAltitude VARNO_INIT(0); /* the barometric one */
    double time VARNO_INIT(0);           /* seconds since 1970, UTC */
    const char* name VARNO_INIT(NULL);
    const char* comment VARNO_INIT(NULL);
    const char* description VARNO_INIT(NULL);
    float waypointValue VARNO_INIT(0);
    int32_t reserved2 VARNO_INIT(0);
    /* Short records end here. */
    int32_t heartRate VARNO_INIT(0);
    int32_t cadence VARNO_INIT(0);
    int32_t power VARNO_INIT(0);
    double grade VARNO_INIT(0); /* per cent */
    int32_t resistance VARNO_INIT(0);
    double cycleLength VARNO_INIT(0);
    int32_t temperature VARNO_INIT(0); /* Celsius */
    /* Only from devices. */
    const char* igcText VARNO_INIT(NULL);  /* the next piece of a flight's file, in the place of a point */
    const char* timeText VARNO_INIT(NULL); /* "2024-03-05 08:05:09", in the place of `time` */
    double distance VARNO_INIT(-1);        /* so far, of a point without a position; -1: unknown */
    double speed VARNO_INIT(-1);           /* over the ground, as measured, in m/s; -1: unknown */
} TDataPointPlugIn;

enum { PLUGIN_DATA_Tracks = 1, PLUGIN_DATA_Waypoints = 2, PLUGIN_DATA_Routes = 3 };

/* A stream of points, to or from the host. */
typedef struct TDataLoaderPlugIn {
    int32_t size VARNO_INIT(sizeof(TDataLoaderPlugIn));
    void* hostContext VARNO_INIT(NULL);
    /* Answers 0 for a refused point. Null while writing. */
    int (*NewPoint)(struct TDataLoaderPlugIn* self, TDataHeaderPlugIn*, TDataPointPlugIn*) VARNO_INIT(NULL);
    void* handle VARNO_INIT(NULL);  /* the plug-in's */
    int32_t dataKind VARNO_INIT(0); /* for a device: a PLUGIN_DATA_ */
    int32_t plugInIndex VARNO_INIT(-1);
    const char* options VARNO_INIT(NULL); /* of a question to a map: "/posX= /posY= /rad= /readMode=" */
} TDataLoaderPlugIn;

/* ---- Vector maps ---- */

enum { PLUGIN_FAMILY_Garmin = 2 };

/* One open vector map. */
typedef struct TVectorMapPlugIn {
    int32_t size VARNO_INIT(sizeof(TVectorMapPlugIn));
    const char* programFolder VARNO_INIT(NULL);
    int32_t reading VARNO_INIT(0);
    int32_t writing VARNO_INIT(0); /* a plug-in that reopens the file for writing sets it */
    int32_t create VARNO_INIT(0);
    int32_t randomAccess VARNO_INIT(0); /* out: elements can be replaced and deleted by number */
    int32_t plugInIndex VARNO_INIT(0);
    void* handle VARNO_INIT(NULL);    /* the plug-in's */
    int32_t typeFamily VARNO_INIT(0); /* out */
    int32_t moreFollow VARNO_INIT(0); /* replaced elements may wait, to be written with the next ones */
} TVectorMapPlugIn;

enum {
    PLUGIN_KIND_Line = 0,
    PLUGIN_KIND_Polygon = 1,
    PLUGIN_KIND_TaggedArea = 2,
    PLUGIN_KIND_Point = 3,
    PLUGIN_KIND_Label = 4,
    PLUGIN_KIND_Building = 7,
    PLUGIN_KIND_NoAltitude = 0x80 /* added to a kind */
};

/* The places in TLineAttributesPlugIn::banned and ::houseNumbers. */
enum {
    PLUGIN_BAN_Emergency,
    PLUGIN_BAN_Delivery,
    PLUGIN_BAN_Car,
    PLUGIN_BAN_Bus,
    PLUGIN_BAN_Taxi,
    PLUGIN_BAN_Pedestrian,
    PLUGIN_BAN_Bicycle,
    PLUGIN_BAN_Truck,
    PLUGIN_BAN_Count
};
enum { PLUGIN_HOUSE_LeftFirst, PLUGIN_HOUSE_LeftLast, PLUGIN_HOUSE_RightFirst, PLUGIN_HOUSE_RightLast };

typedef struct TLabelFontPlugIn {
    int32_t reserved[2] VARNO_INIT({});
    float height VARNO_INIT(0);
    float secondValue VARNO_INIT(0);
    int32_t style VARNO_INIT(0);
} TLabelFontPlugIn;

/* A layer or one element. Colours are red + green * 256 + blue * 65536; -1 is "not set". */
typedef struct TLineAttributesPlugIn {
    int32_t size VARNO_INIT(sizeof(TLineAttributesPlugIn));
    const char* icon VARNO_INIT(NULL);
    int32_t number VARNO_INIT(0); /* of an element, from 1; a writer gives a new element its number here */
    int32_t colour VARNO_INIT(-1);
    int32_t fillColour VARNO_INIT(-1);
    uint8_t kind VARNO_INIT(PLUGIN_KIND_Line);
    uint8_t reserved1[3] VARNO_INIT({});
    int32_t layerId VARNO_INIT(0); /* an element uses the low 24 bits */
    const char* name VARNO_INIT(NULL);
    float pixelWidth VARNO_INIT(1);
    const TLabelFontPlugIn* font VARNO_INIT(NULL);
    int32_t pointCount VARNO_INIT(-1);
    float farZoom VARNO_INIT(0);
    float nearZoom VARNO_INIT(0);
    float opacity VARNO_INIT(-1); /* 0 to 1 */
    int16_t lineType VARNO_INIT(-1);
    int16_t reserved2 VARNO_INIT(-1);
    uint8_t fillType VARNO_INIT(255);
    uint8_t reserved3[3] VARNO_INIT({255, 255, 255});
    int32_t level VARNO_INIT(-1);   /* a layer above 0 is the level layer `level - 1` */
    float realWidth VARNO_INIT(-1); /* metres */
    int32_t visible VARNO_INIT(1);
    int32_t extraKind VARNO_INIT(0); /* what the points' `extra` is; 0: nothing */
    int32_t direction VARNO_INIT(0);
    float firstHeight VARNO_INIT(-9999);
    float secondHeight VARNO_INIT(-9999);
    int32_t firstNode VARNO_INIT(-1); /* the host doesn't read these two */
    int32_t lastNode VARNO_INIT(-1);
    int32_t reserved4 VARNO_INIT(0);
    int32_t maxSpeed VARNO_INIT(0); /* an element: km/h, below 256; a layer: m/s */
    uint8_t hasRouting VARNO_INIT(0);
    int32_t usableForRouting VARNO_INIT(0);
    int32_t oneWay VARNO_INIT(0); /* 1 along the points, -1 against them; replaces `direction` */
    int32_t toll VARNO_INIT(0);
    int32_t banned[PLUGIN_BAN_Count] VARNO_INIT({});
    int64_t leftCity VARNO_INIT(-1);
    int64_t rightCity VARNO_INIT(-1);
    int32_t houseNumbers[4] VARNO_INIT({-1, -1, -1, -1});
    uint8_t reserved5[11] VARNO_INIT({});
    uint8_t tunnel VARNO_INIT(0);
    uint8_t roundabout VARNO_INIT(0);
    uint8_t ramp VARNO_INIT(0);
    uint8_t unpaved VARNO_INIT(0);
    int32_t parentLayerId VARNO_INIT(-1);
    uint8_t drawTexts VARNO_INIT(0);
    /* Records without night colours end here. */
    int32_t nightColour VARNO_INIT(-1);
    int32_t nightFillColour VARNO_INIT(-1);
} TLineAttributesPlugIn;

enum { PLUGIN_POINT_StartsPart = 1 }; /* the first point of a further ring, or piece of a line */

/* In the file's own coordinates: longitude and latitude where it is geographic. */
typedef struct TVectorPointPlugIn {
    int32_t size VARNO_INIT(sizeof(TVectorPointPlugIn));
    double x VARNO_INIT(0);
    double y VARNO_INIT(0);
    double z VARNO_INIT(0);
    double extra VARNO_INIT(-1);
    int32_t id VARNO_INIT(0); /* read: of the road network's node; written: 0 or PLUGIN_POINT_StartsPart */
} TVectorPointPlugIn;

/* A forbidden turn, by the ids of three nodes. */
typedef struct TLineRestrictionsPlugIn {
    int32_t size VARNO_INIT(sizeof(TLineRestrictionsPlugIn));
    int32_t from VARNO_INIT(0);
    int32_t via VARNO_INIT(0);
    int32_t to VARNO_INIT(0);
} TLineRestrictionsPlugIn;

/* Where a plug-in delivers a map. Any callback may be null. NewLine answers the element's index for the calls
 * that follow, or -1 when it is refused. NewIsland comes before the first point of every part but the first.
 */
typedef struct TReadVectorMapPlugIn {
    int32_t size VARNO_INIT(sizeof(TReadVectorMapPlugIn));
    TStringPlugIn* messages VARNO_INIT(NULL);
    void* hostContext VARNO_INIT(NULL);
    int (*NewLayer)(struct TReadVectorMapPlugIn* self, TLineAttributesPlugIn* layer) VARNO_INIT(NULL);
    int (*NewLine)(struct TReadVectorMapPlugIn* self, TLineAttributesPlugIn* element) VARNO_INIT(NULL);
    int (*NewPoint)(struct TReadVectorMapPlugIn* self, int line, TVectorPointPlugIn*, bool last)
        VARNO_INIT(NULL);
    int (*NewRestriction)(struct TReadVectorMapPlugIn* self, TLineRestrictionsPlugIn*) VARNO_INIT(NULL);
    const char* options VARNO_INIT(NULL); /* the caller's */
    int (*NewIsland)(struct TReadVectorMapPlugIn* self, int line) VARNO_INIT(NULL);
    int32_t reserved[3] VARNO_INIT({});
    const char* configuration VARNO_INIT(NULL); /* "layers_config=PATH@@", or empty */
} TReadVectorMapPlugIn;

/* One open vector map that is read cell by cell. */
typedef struct TVectorMapFastPlugIn {
    int32_t size VARNO_INIT(sizeof(TVectorMapFastPlugIn));
    int32_t reserved VARNO_INIT(0);
    int32_t plugInIndex VARNO_INIT(0);
    const char* extents VARNO_INIT(NULL); /* out: a quadtree key */
} TVectorMapFastPlugIn;

/* ---- Devices ---- */

typedef struct TGPSPlugIn {
    int32_t size VARNO_INIT(sizeof(TGPSPlugIn));
    int32_t plugInValue VARNO_INIT(0);
    void* hostPort VARNO_INIT(NULL);
    int32_t portNumber VARNO_INIT(0);
    int32_t baudRate VARNO_INIT(9600);
    int32_t endOfMessage VARNO_INIT(0); /* a character; 0: none */
    int (*Transmit)(struct TGPSPlugIn* self, const char* bytes, int length)
        VARNO_INIT(NULL); /* nonzero: sent */
    /* Answers the number of bytes read; negative on an error. */
    int (*Receive)(struct TGPSPlugIn* self, int timeOutMs, char* buffer, int capacity) VARNO_INIT(NULL);
} TGPSPlugIn;

/* What a protocol can do. */
typedef struct TProtocolDataPlugIn {
    int32_t size VARNO_INIT(sizeof(TProtocolDataPlugIn));
    uint8_t usesSerialPort VARNO_INIT(0);
    uint8_t tellsVersion VARNO_INIT(0);
    uint8_t downloadsTracks VARNO_INIT(0);
    uint8_t downloadsRoutes VARNO_INIT(0);
    uint8_t downloadsWaypoints VARNO_INIT(0);
    uint8_t sendsTracks VARNO_INIT(0);
    uint8_t sendsRoutes VARNO_INIT(0);
    uint8_t sendsWaypoints VARNO_INIT(0);
    uint8_t deletesTracks VARNO_INIT(0);
    uint8_t deletesRoutes VARNO_INIT(0);
    uint8_t deletesWaypoints VARNO_INIT(0);
    uint8_t livePositions VARNO_INIT(0);
    const char* baudRates VARNO_INIT(NULL); /* "4800,9600" */
    int32_t defaultBaudRate VARNO_INIT(0);
    const char* text VARNO_INIT(NULL);
    uint8_t endOfMessage VARNO_INIT(0);
} TProtocolDataPlugIn;

typedef struct TJoystickPlugIn {
    int32_t size VARNO_INIT(sizeof(TJoystickPlugIn));
    int32_t maySearch VARNO_INIT(0); /* 1: the host may look for a joystick plug-in */
    float axes[4] VARNO_INIT({});    /* out: -1 to 1 */
    uint32_t buttons VARNO_INIT(0);  /* out: a bit each */
} TJoystickPlugIn;

#pragma pack(pop)

/* ---- Entry points ----
 * The host looks them up by name; decltype(&VarnoPlugIn_Init) is the type of what it finds. The first three
 * are required. Loading calls Version, GetCodepage, VersionStr, VersionPriv, SetTempFolder, Init, a login and
 * GetTipoArchivos, in this order. */

VARNO_EXPORT int VarnoPlugIn_Version(void);
VARNO_EXPORT bool VarnoPlugIn_Init(int* out);
VARNO_EXPORT const char* VarnoPlugIn_GetTipoArchivos(void); /* "code|description|extension|" for each type */
VARNO_EXPORT int VarnoPlugIn_GetCodepage(void);
VARNO_EXPORT const char* VarnoPlugIn_VersionStr(void);
VARNO_EXPORT int VarnoPlugIn_VersionPriv(void);
VARNO_EXPORT void VarnoPlugIn_SetTempFolder(const char* folder);
VARNO_EXPORT bool VarnoPlugIn_InitLogin2(TLoginPlugIn* login, TStringPlugIn* err);
VARNO_EXPORT int VarnoPlugIn_InitLogin(const char* user, const char* password); /* the answer is ignored */
VARNO_EXPORT void VarnoPlugIn_Set_CallbackMainVarno(TMainCallbackPlugIn, void* context, TStringPlugIn* text);
VARNO_EXPORT void VarnoPlugIn_Close(void);

/* Rasters. A zone is given in the image's pixels and delivered at width x height; the answer is a
 * PLUGIN_ZONE_. Cierra_Raster follows a failed open too. */
VARNO_EXPORT bool VarnoPlugIn_Abre_Raster(const char* path, TDatosDibPlugIn* map, TStringPlugIn* err);
VARNO_EXPORT int VarnoPlugIn_Abre_Zona(TDatosDibPlugIn* map, int left, int right, int top, int bottom,
                                       int* width, int* height, TDatosZonaPlugIn* zone, TStringPlugIn* err,
                                       TMonitorProcessPlugIn2* monitor);
VARNO_EXPORT void VarnoPlugIn_Cierra_Raster(TDatosDibPlugIn* map);
VARNO_EXPORT bool VarnoPlugIn_Lee_Calibracion(const char* path, TStringPlugIn* calibration,
                                              TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_GetLocalizacion(TDatosDibPlugIn* map, double longitude, double latitude, int,
                                              int, char* buffer, int capacity, TStringPlugIn* err);
VARNO_EXPORT void VarnoPlugIn_GetCoordsLocalizacion(void); /* never called */
VARNO_EXPORT bool VarnoPlugIn_Save_Raster_Create(const char* path, TDatosSaveDibPlugIn* file,
                                                 TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Save_Raster_AddLines(TDatosSaveDibPlugIn* file, TLinesPlugIn* lines,
                                                   TMonitorProcessPlugIn2* monitor, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Save_Raster_Close(TDatosSaveDibPlugIn* file, bool failed,
                                                TMonitorProcessPlugIn2* monitor, TStringPlugIn* err);

/* Elevation, tracks and waypoints. Read_Track answers IGC text, Read_Wpts the program's waypoint text. */
VARNO_EXPORT bool VarnoPlugIn_Lee_DEM(const char* path, TDemPlugIn* dem, TStringPlugIn* err,
                                      TMonitorProcessPlugIn2* monitor, bool loadData);
VARNO_EXPORT bool VarnoPlugIn_Read_Data(const char* path, TDataLoaderPlugIn* loader, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Read_Track2(const char* path, TDataLoaderPlugIn* loader, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Read_Track(const char* path, TStringPlugIn* track, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Read_Wpts2(const char* path, TDataLoaderPlugIn* loader, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Read_Wpts(const char* path, TStringPlugIn* waypoints, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Save_Track_Open(const char* path, TDataHeaderPlugIn* header,
                                              TDataLoaderPlugIn* loader, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Save_Track_NewPoint(TDataLoaderPlugIn* loader, TDataPointPlugIn* point);
VARNO_EXPORT bool VarnoPlugIn_Save_Track_Close(TDataLoaderPlugIn* loader);

/* Vector maps. Add_Poliline replaces the element whose number it is given, else appends. Numbers hold while
 * the map is open, also after deletions; number n has row n - 1 of a shapefile's table. With the number -n
 * the deleted element n may come back to its place; who can't do that appends. */
VARNO_EXPORT bool VarnoPlugIn_Open_Vector_Map(const char* path, TVectorMapPlugIn* map, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Read_Vector_Map3(TVectorMapPlugIn* map, TReadVectorMapPlugIn* host,
                                               TStringPlugIn* err, TMonitorProcessPlugIn2* monitor);
VARNO_EXPORT bool VarnoPlugIn_Add_Layer(TVectorMapPlugIn* map, TLineAttributesPlugIn* layer,
                                        TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Add_Poliline_Vector_Map(TVectorMapPlugIn* map, TLineAttributesPlugIn* element,
                                                      int count, TVectorPointPlugIn* points,
                                                      TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Delete_Poliline_Vector_Map(TVectorMapPlugIn* map, int number,
                                                         TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Close_Vector_Map(TVectorMapPlugIn* map, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_Open_F_Vector_Map(const char* path, TVectorMapFastPlugIn* map,
                                                TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_ReadCell_F_Vector_Map(TVectorMapFastPlugIn* map, TReadVectorMapPlugIn* host,
                                                    TStringPlugIn* err);
VARNO_EXPORT void VarnoPlugIn_Close_F_Vector_Map(TVectorMapFastPlugIn* map);

/* Devices. `what` selects the data as the device layer numbers it. */
VARNO_EXPORT void VarnoPlugIn_GPS_GetProtocolData(const char* protocol, TProtocolDataPlugIn* data);
VARNO_EXPORT bool VarnoPlugIn_GPS_Open(const char* protocol, TGPSPlugIn* gps, TStringPlugIn* err);
VARNO_EXPORT void VarnoPlugIn_GPS_Close(TGPSPlugIn* gps);
VARNO_EXPORT bool VarnoPlugIn_GPS_GetVersion(TGPSPlugIn* gps, TStringPlugIn* version, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_GPS_GetTrackList(TGPSPlugIn* gps, TDataLoaderPlugIn* loader,
                                               TMonitorProcessPlugIn2* monitor, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_GPS_Download_Data(TGPSPlugIn* gps, int what, TDataLoaderPlugIn* loader,
                                                TMonitorProcessPlugIn2* monitor, TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_GPS_Save_Data_Open(TGPSPlugIn* gps, const char* name, TDataLoaderPlugIn* loader,
                                                 TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_GPS_Save_Data_NewPoint(TGPSPlugIn* gps, TDataLoaderPlugIn* loader,
                                                     TDataHeaderPlugIn* header, TDataPointPlugIn* point,
                                                     TStringPlugIn* err);
VARNO_EXPORT bool VarnoPlugIn_GPS_Save_Data_Close(TGPSPlugIn* gps, TDataLoaderPlugIn* loader);
VARNO_EXPORT bool VarnoPlugIn_GPS_Delete_Data(TGPSPlugIn* gps, int what, TDataLoaderPlugIn* loader,
                                              TStringPlugIn* err);
VARNO_EXPORT int VarnoPlugIn_GPS_GetRealTimeData(TGPSPlugIn* gps, TStringPlugIn* nmea,
                                                 TDataLoaderPlugIn* loader, TStringPlugIn* err);

/* Other services. A download puts the data set `name` into `folder`; `result` gets the path of what it
 * stored. */
VARNO_EXPORT bool VarnoPlugIn_Download_Map(const char* name, TGeoRectPlugInData* area, const char* folder,
                                           TStringPlugIn* result, TStringPlugIn* err,
                                           TMonitorProcessPlugIn2* monitor, TStringPlugIn* secondResult);
VARNO_EXPORT bool VarnoPlugIn_GetJoystickState(TJoystickPlugIn* state, TStringPlugIn* err);

#ifdef __cplusplus
}
#endif
