// A map's fields: its property sheet and its hint.
#include <numbers>

#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "canvas/IDCcoord.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCamposXML.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "geo/datums/TListaDatums.h"
#include "maps/element/MapConstants.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/MapText.h"
#include "maps/tilesets/TManagerTileList.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

constexpr double kDegreesPerRadian = 180 / std::numbers::pi;
// A scale limit under the first number is shown as "No limit"; the second is the floor that
// Modifica_Campo_Global2 puts under the reload period.
constexpr double kLeastShownLimit = 0.0001, kLeastReloadSeconds = 60;

// None passes the field on to the next function in the chain, Final means that the value is ready
// as it stands, and ToFormat that only valor is set and Prepara_String_Campo has still to make the
// text.
enum class Answer { None, Final, ToFormat };

bool IsOneOf(TEnumCampo field, std::initializer_list<TEnumCampo> fields) {
    return std::ranges::find(fields, field) != fields.end();
}

Answer Number(TValCampo& value, double number) {
    value.valor = number;
    return Answer::ToFormat;
}

// Leaves valor as it was. A field whose number matters as well must set it before calling this or
// Printed.
Answer Text(TValCampo& value, const char* text) {
    value.texto = text;
    return Answer::Final;
}

// The decimal mark is applied to the whole finished text, so a text that must keep its points,
// such as the extent or the matrix, is built with Dsprintf instead.
template <class... Values>
Answer Printed(TValCampo& value, const char* format, Values... values) {
    value.texto = WithDecimalMark(DString().Dsprintf(format, values...));
    return Answer::Final;
}

// A width of 0 or less means that there is no size, and the field goes on down the chain. The
// height isn't tested.
Answer Size(TValCampo& value, TSizeIG size) {
    return size.cx > 0 ? Printed(value, "%d x %d", size.cx, size.cy) : Answer::None;
}

// With params.internacional the text keeps to metres and one decimal, whatever units are in use
// elsewhere.
Answer SizeOnGround(TValCampo& value, double width, double height, const TParamsRetValCampo& params) {
    if (params.internacional) return Printed(value, "%.1f m x %.1f m", width, height);
    constexpr double kSmallMetres = 2000;
    // Decided by the longer side: 3000 m by 500 m is not small, so the 500 m side is converted
    // with the same flag as the other instead of getting a smaller unit of its own.
    const bool small = std::max(width, height) < kSmallMetres;  // both in the same unit
    DString across, down;
    TEnumUnidades unit;
    Unidades.Convierte_a_Longitud_Oportuna(width, unit, across, small, 0, true);
    Unidades.Convierte_a_Longitud_Oportuna(height, unit, down, small, 0, true);
    return Text(value, across << " x " << down);
}

// Adding 0.0 is what removes the sign: -0.0002 becomes -0.2, rounds to -0, and -0 + 0.0 is 0, so
// "%g" prints "0" and not "-0".
double Thousandths(double number) { return std::round(number * 1000) / 1000 + 0.0; }  // never -0

// A limit of 0 or less is how "none" is stored, so it gets words in place of a number, and valor
// stays unset.
Answer Limit(TValCampo& value, float metresPerPixel) {
    if (metresPerPixel >= kLeastShownLimit) return Number(value, metresPerPixel);
    return Text(value, PtrIdiomaDef->DudazUZI[143]);  // "No limit"
}

// The object goes along with its description so that the projection itself can be reached and
// edited in place. Without one, objeto is null and the text is "..".
Answer Projection(TValCampo& value, TProyeccion* projection) {
    value.objeto = projection;
    return Text(value, projection ? projection->Descripcion() : "..");
}

Answer KindOfMap(const TMapa& map, TValCampo& value) {
    // "Vector Map", "Raster Map"
    value.texto = map.Es_Vacio() ? TMapa::EmptyMapName() : PtrIdiomaDef->Mapas[map.vectorMap ? 22680 : 22681];
    // Appends the bits of kind as one decimal number.
    if (EsModoProto()) value.texto << " " << map.kind;
    return Answer::Final;
}

// The map doesn't know this itself. Its Retorna_Val_Campo_Global2 passes the question to padre,
// and the object that comes back is compared by address. A map without a parent gives 0.
Answer IsPrimary(TMapa& map, TValCampo& value, TParamsRetValCampo& params) {
    TValCampo primary;
    return Number(value, map.Retorna_Val_Campo_Global2(CAMPO_MapsPrimaryMap, primary, params) &&
                             primary.objeto == &map);
}

// Below zero the level is automatic and holds the level in use as -1 - level: -1 reads "automatic:
// 0" and -3 "automatic: 2", both with valor -1. A level of 4 reads "forced 4" with valor 4. These
// values of valor match the numbers of the choices in Get_Lista_Campo. kNoLevel is tested first so
// that it is neither clamped nor read as a level.
Answer LevelToDraw(int level, TValCampo& value) {
    value.valor = level == TMapa::kNoLevel ? level : std::max(level, -1);
    if (level == TMapa::kNoLevel) return Text(value, "N/A");
    return level < 0 ? Printed(value, "automatic: %d", -1 - level) : Printed(value, "forced %d", level);
}

// What its file says, and how it is shown.
Answer GeneralField(TMapa& map, TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    // First in the chain of Retorna_Val_Campo_Global2. A field without a case here must give None,
    // or CalibrationField and ImageField are never asked.
    switch (field) {
        case CAMPO_MapName:
            return Text(value, FileOnDisk(map.nombre));
        case CAMPO_MapFile:
            // The display name wins; without one the file's name is used, stripped of its
            // extension.
            return Text(
                value, map.displayName.strlen() ? map.displayName : FileOnDisk(map.nombre).nom_fitx_sinext());
        case CAMPO_FileName:
            return Text(value, FileOnDisk(map.nombre).nom_fitx_ext());
        case CAMPO_MapFolder:
            return Text(value, FileOnDisk(map.nombre).npath());
        case CAMPO_MapImageFile:
            return Text(value, map.imageFile);
        case CAMPO_MapDescription:
            return Text(value, map.description);
        case CAMPO_MapLastMessage:
            return Text(value, map.lastMessage);
        case CAMPO_MapActualZoom:
            return Text(value, "!!!");
        case CAMPO_MapKindOfMap:
            return KindOfMap(map, value);
        case CAMPO_MapIsMain:
            return IsPrimary(map, value, params);
        case CAMPO_MapMemoryInUse:
            return Printed(value, "%.1f MB", double(map.Memoria_Total_Usada(false)) / (1 << 20));
        case CAMPO_ElementMemoryInUse:
            // Set by hand, because Printed fills in the text alone.
            value.valor = double(map.Memoria_Total_Usada(true));
            return Printed(value, "%.0f", value.valor);
        case CAMPO_MapVectorTransparent:
            return Number(value, true);
        case CAMPO_Visible:
            return Number(value, map.bits.visible);
        case CAMPO_MapTransparentColour:
            // Stored before the test, so the caller has the number even when the text says "None".
            value.valor = map.transparentColour;
            // "None"
            if (map.transparentColour == TMapa::kNoColour) return Text(value, PtrIdiomaDef->DudazUZI[163]);
            return Answer::ToFormat;
        case CAMPO_MapColourTolerance:
            return Number(value, map.colourTolerance);
        case CAMPO_MapTransparent:
            return Number(value, map.opacity);
        case CAMPO_MapReloadEvery:
            return Number(value, map.reloadPeriod);
        case CAMPO_MapShowFromScale:
            return Limit(value, map.finestScale);
        case CAMPO_MapShowUpToScale:
            return Limit(value, map.coarsestScale);
        case CAMPO_MapOrientation:
            // Both angles are kept in radians and shown in degrees: a quarter turn with a half
            // range of an eighth reads 90.0° 45.0, with the decimal mark in use.
            return Printed(value, "%.1f%s %.1f", map.orientation * kDegreesPerRadian,
                           PtrIdiomaDef->DudazUZI[97],  // "°"
                           map.orientationHalfRange * kDegreesPerRadian);
        case CAMPO_MapLevel:
            return LevelToDraw(map.levelToDraw, value);
        case CAMPO_MapIconSet:
            return map.vectorMap ? Text(value, map.GetPathIcons()) : Answer::None;
        case CAMPO_MapManagerTiles:
            // The object is the whole answer here; the text stays empty, so a hint would leave
            // this field out.
            value.objeto = map.GetManagerTiles();
            return value.objeto ? Answer::Final : Answer::None;
        default:
            return Answer::None;
    }
}

// A map that holds nothing but points has none that says anything.
bool HasScale(const TMapa& map) {
    constexpr float kReadsAsNothing = 0.005f;  // metres in a pixel
    // A vector map at 0.004 metres per pixel has no scale to show, while a raster map at 0.004
    // still has one.
    return !map.vectorMap || map.Escala_Mpix() >= kReadsAsNothing;
}

Answer CalibrationField(TMapa& map, TEnumCampo field, TValCampo& value, const TParamsRetValCampo& params) {
    switch (field) {
        case CAMPO_MapScale:
            // The dash is for people only. With params.internacional the number is given however
            // small it is.
            if (!params.internacional && !HasScale(map)) return Text(value, "-");
            return Number(value, map.Escala_Mpix());
        case CAMPO_MapProjection:
            return Projection(value, &map.projection);
        case CAMPO_MapDisplayProjection:
            return Projection(value, map.viewProjection.get());
        case CAMPO_MapDatum:
            // A vector map keeps its datum with its vectors; the map's own field serves the
            // others.
            Datums->Obten_Str(value.texto, map.vectorMap ? map.vectorMap->datum : map.datum);
            return Answer::Final;
        case CAMPO_MapCalibrationPoints:
            return Number(value, map.points.Numero());
        case CAMPO_MapSizeInPixels:
            return Size(value, {map.imageWidth, map.imageHeight});
        case CAMPO_MapSizeOnGround: {
            constexpr double kLeastScale = 0.00001;
            // Sets and vector maps are measured by their extent on the ground. If Incre_Extremos
            // finds none, the field stays unanswered here.
            if (TRectCoord extent; map.HasSubMaps() || map.Es_Vectorial())  // its pixels are only a guess
                return !map.Incre_Extremos(extent)
                           ? Answer::None
                           : SizeOnGround(value, extent.Ancho(), extent.Alto(), params);
            // Pixels per metre, so dividing gives metres: 4000 pixels at a scale of 2 are 2000 m.
            // The test below keeps an uncalibrated map with a scale of 0 from dividing by zero.
            const double scale = map.Escala_pixM();
            if (scale <= kLeastScale) return Answer::None;
            return SizeOnGround(value, map.imageWidth / scale, map.imageHeight / scale, params);
        }
        case CAMPO_MapRotationOfImage:
            // Stays in radians, while the text is in degrees.
            value.valor = map.Calc_Angulo_Proyeccion();
            // "°"
            return Printed(value, "%g%s", Thousandths(value.valor * kDegreesPerRadian),
                           PtrIdiomaDef->DudazUZI[97]);
        case CAMPO_MapMatrix:
            // Appends a line for each row, which relies on the text having been cleared by the
            // caller.
            for (const auto& row : map.pixelToProj.m)
                value.texto << DString().Dsprintf("%.8f  %.8f  %.8f\r\n", row[0], row[1], row[2]);
            return Answer::Final;
        case CAMPO_MapExtent: {
            TRectCoord extent;
            double west, south, east, north;
            map.Incre_Extremos(extent);
            extent.Exporta_LatLon84(west, south, east, north);
            // Not made with Printed: commas part these four figures, and a decimal comma would
            // make them hard to tell apart.
            return Text(value, DString().Dsprintf("%.6f, %.6f, %.6f, %.6f", west, south, east, north));
        }
        default:
            return Answer::None;
    }
}

Answer ImageField(const TDibIGformat* image, TEnumCampo field, TValCampo& value) {
    // Answered ahead of the null test, so a map without an image shows "--". A negative height
    // marks rows that run downwards.
    if (field == CAMPO_MapOrientationY)
        return Text(value, !image ? "--" : image->Height() < 0 ? "Y down" : "Y up");
    if (!image) return Answer::None;
    // May be null for an image that isn't read through a TVisorGrandesBitmaps. The fields on
    // compression and tiles then give None, as the palette fields do without a palette.
    const TVisorGrandesBitmaps* reader = image->largeImage;
    const uint32_t* palette = image->GetPallete();
    switch (field) {
        case CAMPO_MapBitsPerPixel:
            value.valor = image->Bits_Per_Pixel();
            return Printed(value, "%d", image->Bits_Per_Pixel());
        case CAMPO_MapPalette:
            // Each colour takes at least six hex digits, so 0xFF00 is written as "00FF00 ".
            for (int i = 0; palette && i < image->GetNumColorsPallete(); i++)
                value.texto << DString().Dsprintf("%06X ", palette[i]);
            return palette ? Answer::Final : Answer::None;
        case CAMPO_MapPaletteColours:
            return palette ? Number(value, image->GetNumColorsPallete()) : Answer::None;
        case CAMPO_MapCompression:
            if (reader) reader->GetCompresionStr(value.texto);
            return reader ? Answer::Final : Answer::None;
        case CAMPO_MapTileSize:
        case CAMPO_MapBigTileSize:
            // Two fields share this line, and the flag picks the big tiles; the tile counts below
            // work alike.
            return reader ? Size(value, reader->GetTileSize(field == CAMPO_MapBigTileSize)) : Answer::None;
        case CAMPO_MapTileCount:
        case CAMPO_MapBigTileCount:
            return reader ? Size(value, reader->GetNumTiles(field == CAMPO_MapBigTileCount)) : Answer::None;
        default:
            return Answer::None;
    }
}

// Those that a filter can use. Texts may hold figures, too, but few do.
DString ColumnsOfNumbers(const TMapaVectorial& vectors) {
    // Takes vectors that have passed WithTable, since features.dbf is used without a test. A dbf
    // whose table is null gives an empty text.
    constexpr int kMostNamed = 40;
    DString names;
    if (!vectors.features.dbf->table) return names;
    int named = 0;
    for (const TCampoDBF& column : vectors.features.dbf->table->columns) {
        // Skipped before the count, so these columns don't use up any of the 40 names.
        if (column.type == TCampoDBF::kText || column.type == TCampoDBF::kDate) continue;
        // Compares before adding one: with 41 usable columns the first 40 are named, and the 41st
        // ends the text with "...".
        if (named++ == kMostNamed) return names << "...";
        names << (names.strlen() ? ", " : "") << column.name;
    }
    // A dash tells a table with no usable column from a missing table, which gives an empty text.
    return names.strlen() ? names : DString("-");
}

// A formula over the columns of a vector map's table: only features for which it is true are shown.
TEnumCampo FilterField() {
    // The number is known only at run time and can't be a case label. That is why callers compare
    // it with an if ahead of their switch.
    return RegistraCampo("VectorMap::Filter", PtrIdiomaDef->Mapas[21404], MAG_None, -1, -1, 1);  // "Filter"
}

// Null for a raster map, for another kind of vector map and for vectors without a dbf. It serves
// both as the way to the vectors and as the test for whether the filter applies.
TMapaVectorial* WithTable(const TMapa& map) {
    auto* vectors = dynamic_cast<TMapaVectorial*>(map.vectorMap.get());
    return vectors && vectors->features.dbf ? vectors : nullptr;
}

// These fields bypass the chain of functions: a vector map answers them itself, and a raster map
// has at most a version text for them.
bool IsVectorField(TEnumCampo field) {
    return IsOneOf(field, {CAMPO_MapCodePage, CAMPO_Map3D, CAMPO_MapNumberOfLines, CAMPO_MapNumberOfPoints,
                           CAMPO_MapRoadNetwork, CAMPO_MapDebugInfo, CAMPO_MapVersion});
}

void AddChoice(VectorP<TValCampo>& choices, double number, const char* text) {
    // After release() nothing here would delete the value; the list is left holding the pointer.
    choices.Anyade(std::make_unique<TValCampo>(number, text, nullptr).release());
}

// Of web maps and fast maps they only last until the map is closed. A vector map that can be edited may be
// saved with an IMP file, which holds them.
bool KeepsLimits(const TMapa& map) {
    // When this is false a new limit still takes effect, but the map isn't marked as modified for
    // it.
    return map.VectorialEditable() ||
           std::ranges::any_of(
               std::initializer_list{"IMP", "RMAP", "MAP", "TIF", "TIFF", "JPG", "PNG", "BMP"},
               [&](const char* extension) { return map.nombre.es_extension(extension); });
}

}  // namespace

// ---- Values

bool TMapa::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    // Needed because the matrix and the palette append to the text, and because some answers below
    // are judged by whether it is empty.
    value.texto = "";
    // Which map is primary is known only further up, so without a parent the answer is false.
    if (field == CAMPO_MapsPrimaryMap) return padre && padre->Retorna_Val_Campo_Global2(field, value, params);
    // True even without a table; the filter is then an empty text.
    if (field == FilterField()) {
        if (const TMapaVectorial* vectors = WithTable(*this)) value.texto = vectors->filter;
        return true;
    }
    if (IsVectorField(field)) {
        if (vectorMap) return vectorMap->Retorna_Val_Campo_Global2(field, value, params);
        if (image && image->EsDinamico()) image->largeImage->GetVersionStr(value.texto);
        // Without a vector map and without a version text the field counts as unanswered.
        return value.texto.strlen() > 0;
    }

    // Three functions are asked in turn, and the first answer other than None stands.
    // CAMPO_MapTileSize, say, gets None from the first two and its size from ImageField, provided
    // that the image has a reader. What none of them answers goes to TChartBase. A field handled
    // in two of them is decided by the earlier one.
    Answer answer = GeneralField(*this, field, value, params);
    if (answer == Answer::None && value.texto.strlen()) return false;
    if (answer == Answer::None) answer = CalibrationField(*this, field, value, params);
    if (answer == Answer::None) answer = ImageField(image.get(), field, value);
    if (answer == Answer::None) return TChartBase::Retorna_Val_Campo_Global2(field, value, params);
    if (answer == Answer::ToFormat) Prepara_String_Campo(field, value, params);
    return true;
}

bool TMapa::Retorna_Val_Campo_Coord(TEnumCampo field, const THintElementoParams& at, TValCampo& value,
                                    TParamsRetValCampo& params) {
    // Just one field depends on the place; the others are answered as for the whole map.
    if (field != CAMPO_MapInformation) return Retorna_Val_Campo_Global2(field, value, params);
    // Works on a copy because the caller's parameters are const, and clears its text so that only
    // what the vectors say comes back. A raster map gives an empty text and still true.
    THintElementoParams hint = at;
    hint.texto = "";
    if (vectorMap) vectorMap->Hint_Elemento(hint);
    value.texto = hint.texto;
    return true;
}

void TMapa::Hint_Elemento(THintElementoParams& params) {
    TCampos fields;
    // The user's settings choose the fields and their order.
    fields << Config->Campos.Campos_Hint_Mapa.d_str();
    DString text;
    for (const TDatosCampo& field : fields) {
        TValCampo value;
        TParamsRetValCampo how{.con_unidad = true, .lists = true};
        // Fields that fail or have nothing to say get no line, not even their name.
        if (!Retorna_Val_Campo_Coord(field.campo, params, value, how) || !value.texto.strlen()) continue;
        DString name;
        Nombre_Campo(field.campo, name);
        text.AddCommaSical("\r\n");
        // Avoids a double colon: "Scale" and "Scale:" both lead to "Scale: 5".
        text << name << (name.View().ends_with(':') ? " " : ": ") << value.texto;
    }

    vector2D pixel;
    // The tile under the pointer is added only if there is a point, the map has tiles and the
    // point can be turned into a pixel.
    if (params.punto && tileManager && Coord_a_bitmap(*params.punto, pixel)) {
        const DString tile = tileManager->GetHint_Pixel({TruncInt(pixel.x), TruncInt(pixel.y)});
        if (tile.strlen()) text.AddCommaSical("\r\n");
        text << tile;
    }
    // Written last and in one go; until then params still serves as the input for each field.
    params.texto = text;
}

// The icon is given as a cell of the tree's strip, so in the branches decided here the file is
// empty and the result null.
TDibIG* TMapa::GetIcon(int& icon, TStringNomFitx& file) {
    file = "";
    // The file's extension goes first, ahead of any parent. A map under an OBJ_Dem element that
    // has a parent itself takes the icon of that grandparent. For the rest, the name of a vector
    // file is enough to count as a vector map, even with no vectors loaded.
    if (nombre.es_extension("vdem") || nombre.es_extension("hdr"))
        icon = ICON_Elevation;
    else if (padre && padre->Tipo() == OBJ_Dem && padre->padre)
        return padre->padre->GetIcon(icon, file);
    else
        icon = vectorMap || vectorFile.strlen() ? ICON_VectorMap
               : ModoChartRemoto()              ? ICON_RemoteMap
                                                : ICON_Map;
    return nullptr;
}

// ---- The property sheet

void TMapa::Obten_Campos_Props(TCampos& fields) {
    // An empty map has no sheet, and properties, if it answers, replaces the standard one
    // entirely.
    if (Es_Vacio() || (properties && properties->Obten_Campos_Props(fields, Tipo(), -1, nullptr))) return;
    // Several of these are groups, whose contents AnyadeSubCampos supplies. One of the two groups
    // for vectors and image is chosen here, and transparency follows for maps without vectors
    // only.
    for (TEnumCampo field : {CAMPO_MapName, CAMPO_MapDescription, CAMPO_MapGroupGeneral,
                             vectorMap ? CAMPO_MapVectorMap : CAMPO_MapImage, CAMPO_MapGroupView})
        fields.Anyade(field);
    if (!vectorMap) fields.Anyade(CAMPO_MapTransparency);
    fields.Anyade(CAMPO_MapIsMain);
    if (EsModoProto()) fields.Anyade(CAMPO_ElementDebug);
}

bool TMapa::AnyadeSubCampos(TCampos& fields, TEnumCampo group) {
    const bool proto = EsModoProto();
    // The flag covers the whole list of one call, so fields with different conditions need calls
    // of their own. The order of the calls is the order on the sheet.
    const auto add = [&](std::initializer_list<TEnumCampo> some, bool wanted = true) {
        for (TEnumCampo field : some)
            if (wanted) fields.Anyade(field);
    };
    switch (group) {
        case CAMPO_MapGroupGeneral:
            add({CAMPO_MapKindOfMap, CAMPO_MapScale, CAMPO_MapProjection});
            add({CAMPO_MapDisplayProjection}, proto && vectorMap);
            add({CAMPO_MapSizeOnGround});
            add({CAMPO_MapExtent}, proto);
            add({CAMPO_MapDatum});
            add({CAMPO_MapMemoryInUse, CAMPO_MapCalibrationPoints}, !Es_Vacio());
            return true;
        case CAMPO_MapVectorMap:
            add({CAMPO_MapIconSet});
            // The pointer serves as the flag: the filter is shown only if there is a table to
            // filter by.
            add({FilterField()}, WithTable(*this));
            add({CAMPO_Map3D, CAMPO_MapNumberOfLines, CAMPO_MapNumberOfPoints, CAMPO_MapRoadNetwork}, proto);
            return true;
        case CAMPO_MapImage:
            add({CAMPO_MapImageFile, CAMPO_MapSizeInPixels, CAMPO_MapBitsPerPixel, CAMPO_MapRotationOfImage});
            add({CAMPO_MapReloadEvery}, ModoChartRemoto() == REMOTE_WebImage);
            add({CAMPO_MapLastMessage}, remote);
            add({CAMPO_MapOrientation, CAMPO_MapOrientationY, CAMPO_MapPalette, CAMPO_MapPaletteColours,
                 CAMPO_MapCompression, CAMPO_MapTileSize, CAMPO_MapLevel, CAMPO_MapTileCount,
                 CAMPO_MapBigTileSize, CAMPO_MapBigTileCount},
                proto);
            return true;
        case CAMPO_MapGroupView:
            add({CAMPO_MapShowFromScale, CAMPO_MapShowUpToScale});
            add({CAMPO_Visible}, proto);
            return true;
        case CAMPO_MapTransparency:
            add({CAMPO_MapTransparentColour, CAMPO_MapColourTolerance, CAMPO_MapTransparent});
            return true;
        case CAMPO_ElementDebug:
            add({CAMPO_MapOrientation, CAMPO_MapVersion, CAMPO_MapMatrix, CAMPO_MapCodePage});
            return true;
        default:
            // Groups not known here may belong to properties; without it the answer is false.
            return properties && properties->Obten_SubCampos_Props(group, fields, Tipo(), -1, nullptr);
    }
}

// The :: is essential: without it the name would find this method again and the call would never
// end. For an editable vector map the icon set counts as MAG_Counter, in line with its choices,
// which Get_Lista_Campo numbers from 0.
TEnumTipoMagnitudes TMapa::Magnitud_Campo(TEnumCampo field) const {
    return field == CAMPO_MapIconSet && VectorialEditable() ? MAG_Counter : ::Magnitud_Campo(field);
}

bool TMapa::Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& choices) {
    if (field == CAMPO_MapLevel) {
        // An image goes before vectors, and with neither the count is -1, which is handled like 0
        // below.
        const int count = image ? image->GetNumLevels() : vectorMap ? vectorMap->GetNumLevels() : -1;
        // With 3 levels the choices are automatic (-1), 0, 1 and 2. With none there is a single
        // choice, whose number is kNoLevel whatever its text says.
        AddChoice(choices, count < 1 ? kNoLevel : -1, count < 1 ? "-1, N/A" : "-1, automatic");
        for (int level = 0; level < count; level++) AddChoice(choices, level, DString() << level);
        return true;
    }
    if (field != CAMPO_MapIconSet) return TChartBase::Get_Lista_Campo(idc, field, choices);
    TStringNomFitx all = "*";
    all.Set_Path_ExeD("symbols");
    // Goes up only for a ZIP that is added, so the numbers have no gaps. They follow the order in
    // which the folder is read and may change when files are added.
    int number = 0;
    for (TIteradorFitx file(all); file.Siguiente();)
        if (!file.IsFolder && file.es_extension("ZIP")) AddChoice(choices, number++, file.nom_fitx_ext());
    return true;
}

// ---- Changes

bool TMapa::Campo_Global_Editable(TEnumCampo field) const {
    if (field == FilterField()) return WithTable(*this);
    // For these the vectors decide, and a raster map allows none of them.
    if (IsOneOf(field, {CAMPO_MapScale, CAMPO_MapProjection, CAMPO_Map3D, CAMPO_MapDebugInfo,
                        CAMPO_MapIconSet, CAMPO_MapDisplayProjection}))
        return vectorMap && vectorMap->Campo_Global_Editable(field);
    return IsOneOf(field, {CAMPO_MapTransparentColour, CAMPO_MapReloadEvery, CAMPO_MapColourTolerance,
                           CAMPO_MapShowFromScale, CAMPO_MapShowUpToScale, CAMPO_MapTransparent,
                           CAMPO_MapLevel, CAMPO_MapImage, CAMPO_MapGroupGeneral, CAMPO_MapGroupView,
                           CAMPO_MapTransparency, CAMPO_MapVectorMap, CAMPO_Visible, CAMPO_ElementDebug});
}

bool TMapa::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    // Without a table the pointer is null, and the filter falls through to the default case, which
    // refuses it.
    if (TMapaVectorial* vectors = field == FilterField() ? WithTable(*this) : nullptr) {
        // On failure the message repeats the formula and names the columns that one can use.
        if (vectors->SetQuery_DBF(value.texto, nullptr)) return true;
        // "'%s' isn't a formula that can be used. ..."
        error.Dsprintf(PtrIdiomaDef->Mapas[21405], value.texto.c_str(), ColumnsOfNumbers(*vectors).c_str());
        return false;
    }
    switch (field) {
        case CAMPO_MapScale:
        case CAMPO_MapVectorTransparent:
        case CAMPO_Map3D:
        case CAMPO_MapIconSet:
            // A map without vectors has nothing to change here and reports success.
            return !vectorMap || vectorMap->Modifica_Campo_Global2(field, value, error);
        case CAMPO_MapProjection:
            if (!vectorMap) return true;
            // The projection has already been edited in place, so what is left is to bring the
            // vectors into it. The extent is worked out afterwards, from the moved vectors.
            vectorMap->Reproyecta(projection);
            Set_Extremos_Mapa_Vectorial();
            return true;
        case CAMPO_MapDisplayProjection:  // both projections are edited in place
            return true;
        case CAMPO_MapImageFile:
            imageFile = value.texto;
            return true;
        case CAMPO_MapTransparentColour:
            // Goes through 64 and 32 bits because a colour may not fit an int: 4294967295 comes
            // out as -1, whereas converting the double straight to int would be undefined.
            transparentColour = int(uint32_t(std::llround(value.valor)));
            TeModifique();
            return AplicaFiltros();
        case CAMPO_MapColourTolerance:
            // Clamped before it is narrowed: 300 becomes 255, where a bare cast to 8 bits would
            // leave 44.
            colourTolerance = uint8_t(std::clamp(TruncInt(value.valor), 0, 255));
            TeModifique();
            return AplicaFiltros();
        case CAMPO_MapReloadEvery:
            // The given value times 60, but at least 60: 5 gives 300, while 0.5 gives 30 and is
            // raised to 60.
            reloadPeriod = std::max(value.valor * 60, kLeastReloadSeconds);
            TeModifique();
            return true;
        case CAMPO_MapShowFromScale:
            finestScale = float(value.valor);
            // The limit itself is set in any case; only the mark depends on whether the file can
            // hold it.
            if (KeepsLimits(*this)) TeModifique();
            return true;
        case CAMPO_MapShowUpToScale:
            coarsestScale = float(value.valor);
            if (KeepsLimits(*this)) TeModifique();
            return true;
        case CAMPO_MapTransparent:
            // kMultiply is a mode and not a degree of opacity, so it is let through ahead of the
            // clamp to 0..kOpaque.
            opacity = TruncInt(value.valor) == kMultiply ? kMultiply
                                                         : std::clamp(TruncInt(value.valor), 0, kOpaque);
            RecalcTransparente();
            return true;
        case CAMPO_MapLevel:
            levelToDraw = value.AsInteger();
            return true;
        case CAMPO_Visible:
            bits.visible = value.valor > 0.5;
            return true;
        default:
            // Clears any older message, so a refused field comes back as false with no reason
            // given.
            error = "";
            return false;
    }
}
