// Rows of how data are shown: the waypoints' font, fields, names of tracks.
#include <cmath>

#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "geo/math/Rounding.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/TVisor_VarnoGPS_Comun.h"
#include "view/options/SpecialRows.h"

// ---- Lists of fields

static TCampos FieldsOf(const char* text) {
    // The settings keep a list of fields as one text, which the << of TCampos takes apart.
    TCampos fields;
    fields << text;
    return fields;
}

static bool FieldsValue(TCampoConfigRaro& f, TValCampo& val, bool) {
    TstringConfig* available;
    TstringConfigRtng* chosen;
    // Sets both pointers, which hold nothing usable before. They lead to the settings for f.campo:
    // the fields on offer, and those chosen.
    f.Get_DataField_List(f.campo, available, chosen);
    DString name;
    // Shows names where the setting has numbers. The conditional yields val.texto either way,
    // adding ", " first when something is there already: "" becomes "Speed", then "Speed, Height".
    // Text that val brought along would stay in front, so it should arrive empty.
    for (const TDatosCampo& d : FieldsOf(chosen->d_str())) {
        Nombre_Campo(d.campo, name);
        (val.texto.strlen() ? val.texto << ", " : val.texto) << name;
    }
    return true;
}

// Takes numbers, as an editor of lists gives them, and names, as the row shows them.
static bool ChangeFields(TCampoConfigRaro& f, TValCampo& val, DString& error) {
    // All words are turned into numbers in news before the setting is touched, so one unknown name
    // leaves the former choice whole. If there are no words, the choice becomes empty.
    TstringConfig* available;
    TstringConfigRtng* chosen;
    f.Get_DataField_List(f.campo, available, chosen);
    const TCampos offered = FieldsOf(available->d_str());
    VectorS<DString> words;
    val.texto.Separa_En_Palabras_SinEspacios(",", words);
    DString news, name;
    for (const DString& p : words) {
        // A word that begins with a digit is taken as a field number and kept as written. Any
        // other is compared with the names on offer, whatever its case, and the first match wins
        // because field is no longer empty after it. If Height is field 7, "12,height" gives
        // "12,7".
        DString field = Disdigit(p[0]) ? p : DString();
        for (const TDatosCampo& d : offered) {
            Nombre_Campo(d.campo, name);
            if (!field.strlen() && !p.Strcmpi(name)) field.itoa(d.campo);
        }
        // Nothing matched. The message quotes the word and then names each field on offer on a
        // line of its own, so that the user can correct the text.
        if (!field.strlen()) {
            // "There is no field "%s". These can be shown:"
            error.Dsprintf(PtrIdiomaDef->Opciones[301], p.c_str());
            for (const TDatosCampo& d : offered) {
                Nombre_Campo(d.campo, name);
                error << "\n" << name;
            }
            return false;
        }
        (news.strlen() ? news << "," : news) << field;
    }
    *chosen = news;
    return true;
}

// ---- What new tracks are called

// Makes the user's part of the name three or four characters long. Only letters and digits may stand in it.
static void CorrectIgcName() {
    // Works on a copy and builds the corrected name beside it. "A-BCDEF" gives "ABCD"; "a-b" gives
    // "ab" and is then filled up to "abY".
    const DString setting = Config->Tracks.Default_IGC_Name.d_str();
    DString name;
    // i counts bytes and n counts letters kept, because one letter may take several bytes.
    for (int i = 0, n = 0; i < setting.strlen() && n < 4;) {
        const DString letter = setting.GetNextChar(i);
        // Must come before the test below: a letter that is left out still has to be passed over,
        // or the loop would meet it for ever. As n does not grow for it, it uses up none of the
        // four places.
        i += letter.strlen();
        if (DString("-+*!\"|\\#$%&/()=?'[]{}_ª·¿¡¨").strstr(letter) >= 0) continue;
        name << letter;
        n++;
    }
    // Counts letters, not bytes, so that a short name with letters of several bytes is still
    // filled up to three.
    const auto letters = [&] {
        int n = 0;
        for (int i = 0; i < name.strlen(); n++) i += name.GetNextChar(i).strlen();
        return n;
    };
    while (letters() < 3) name << "Y";
    // Written back only when something was changed, so a name that was right already causes no
    // assignment.
    if (!(name == setting)) Config->Tracks.Default_IGC_Name = name;
}

static DString ExampleTrackName() {
    constexpr double kMarch2002 = 1016887532;  // 23 March 2002, 12:45:32 UTC
    static DString example, madeWith;          // each name made has another number
    // Has to run before the name is read below, so that both the example and the text it is
    // remembered by use the corrected name.
    CorrectIgcName();
    const auto& tracks = Config->Tracks;
    DString settings = tracks.Default_IGC_Name.d_str();
    // The three settings joined make up the key of the remembered example. While they stay the
    // same, the old example is returned; a change in one of them makes a new one.
    settings << tracks.Default_Naming_Track.GetValor() << tracks.DefaultTrackFormat.GetValor();
    if (settings == madeWith) return example;
    TVolGPS track;
    // A single point with a fixed time is enough for an example, and keeps it from changing with
    // the clock.
    track.puntos.Anyade().Temps = kMarch2002;
    track.Set_Nombre_Nuevo(1, nullptr);
    madeWith = settings;
    // Remembers the name and returns it in one step; madeWith was set just before, so the two
    // statics stay a pair.
    return example = track.nombre.nom_fitx_ext();
}

// ---- The font of waypoints

static constexpr double kPixelsPerPoint = 4 / 3.;

// One value carries the whole font: its name as text, its colour as number and the font itself by
// address.
static bool FontValue(TCampoConfigRaro&, TValCampo& val, bool) {
    TFontIG& font = Config->Balizas.Fuente.f2();
    val.texto = font.GetName();
    // Points at the font that f2 returns by reference, not at the local variable's own copy. The
    // row's change function relies on this, as it reads the font from the setting again and not
    // from val.
    val.objeto = &font;
    // The colour goes through unsigned so that one with the highest bit set does not appear
    // negative: a stored -1 is given as 4294967295.
    val.valor = unsigned(Config->Balizas.Color);
    return true;
}

// ---- Charts

static OptionRow Grafica(std::function<TintConfig&()> setting, LanguageText text0, LanguageText text1,
                         bool automatic = false) {
    // The lambdas capture by value because the row outlives this call. What they capture is the
    // function that finds the setting, so each read and write reaches the setting itself.
    const auto fill = [=](VectorP<TValCampo>& values) {
        // "Automatic"
        if (automatic) values.Anyade(new TValCampo(-1, PtrIdiomaDef->Opciones[601], nullptr));
        // The numbers 0 and 1, and -1 for "Automatic", are what the setting stores, not places in
        // the list. With "Automatic" in front, 0 stands second.
        values.Anyade(new TValCampo(0, text0, nullptr));
        values.Anyade(new TValCampo(1, text1, nullptr));
        return true;
    };
    return {[=](TCampoConfigRaro&, auto& values) { return fill(values); },
            [=](TCampoConfigRaro&, TValCampo& val, bool) {
                // The text is found by filling the same list again and taking the entry with the
                // stored number. If none has it, such as -1 in a row without "Automatic", the text
                // stays as it came.
                val.valor = setting();
                VectorP<TValCampo> values(2, 2);
                fill(values);
                for (const TValCampo& v : values)
                    if (v.valor == val.valor) val.texto = v.texto;
                return true;
            },
            [=](TCampoConfigRaro&, TValCampo& val, DString&) {
                setting() = TruncInt(val.valor);
                return true;
            },
            nullptr};
}

// Needs no list: the value is read as 0 or 1, and any number other than 0 switches the setting on.
static OptionRow YesOrNo(std::function<TboolConfig&()> setting) {
    return {nullptr,
            [=](TCampoConfigRaro&, TValCampo& val, bool) {
                val.valor = setting();
                return true;
            },
            [=](TCampoConfigRaro&, TValCampo& val, DString&) {
                setting() = val.valor != 0;
                return true;
            },
            nullptr};
}

void DataRows(OptionRows& rows) {
    // Always returns true, so that a change function can end with it. It captures nothing, and the
    // rows that use it copy it with [=], so it may outlive this function.
    const auto repaint = [](const TCampoConfigRaro& f) {
        if (f.visor) f.visor->Invalidate(nullptr);
        return true;
    };
    // Has no value to read: the reader reports false, and there is nothing to list or change.
    rows[ROW_FindGps] = {nullptr, [](TCampoConfigRaro&, TValCampo&, bool) { return false; }, nullptr,
                         nullptr};
    rows[ROW_GlobalField] = {nullptr,
                             [](TCampoConfigRaro& f, TValCampo& val, bool) {
                                 // These values come from the open document, so without a main
                                 // window or a document the row has none and reports false.
                                 TDatos_VarnoGPS* data = MainWindow ? MainWindow->Datos() : nullptr;
                                 TParamsRetValCampo p{false, true};
                                 if (!data || !data->Retorna_Val_Campo_Global2(f.campo, val, p)) return false;
                                 // A negative charge is replaced in the text only; val.valor keeps
                                 // the negative number.
                                 if (f.campo == CAMPO_Battery && val.valor < 0)
                                     val.texto = PtrIdiomaDef->DudazUZI[245];  // "Unknown"
                                 return true;
                             },
                             nullptr, nullptr};
    rows[ROW_StaticNavigation] = {nullptr,
                                  [](TCampoConfigRaro&, TValCampo& val, bool) {
                                      val.valor = Config->TiempoReal.UseStaticNavigation_p;
                                      return true;
                                  },
                                  [](TCampoConfigRaro&, TValCampo& val, DString&) {
                                      Config->TiempoReal.UseStaticNavigation_p = TruncInt(val.valor);
                                      return true;
                                  },
                                  nullptr};
    // Empty: it follows from age and sex.
    rows[ROW_HighestHeartRate] = {nullptr,
                                  [](TCampoConfigRaro&, TValCampo& val, bool) {
                                      const auto& live = Config->TiempoReal;
                                      // The flag, not the number, decides what is shown: a maximum
                                      // kept from earlier stays hidden while the flag is off.
                                      if (live.HRM_Manual_MaxRest)
                                          val.texto << int(live.HRM_Max_Piloto);
                                      else
                                          val.texto = PtrIdiomaDef->Opciones[601];  // "Automatic"
                                      return true;
                                  },
                                  [](TCampoConfigRaro&, TValCampo& val, DString&) {
                                      constexpr int kFastest = 300;
                                      // Text that does not begin with a number gives 0, so an
                                      // empty text, or "Automatic" handed back as shown, returns
                                      // to the automatic value. 350 becomes 300, and -5 becomes 0.
                                      const int typed = std::clamp(val.texto.atoi(), 0, kFastest);
                                      Config->TiempoReal.HRM_Manual_MaxRest = typed > 0;
                                      // A 0 only clears the flag and leaves the earlier maximum in
                                      // the settings.
                                      if (typed) Config->TiempoReal.HRM_Max_Piloto = typed;
                                      return true;
                                  },
                                  nullptr};
    // It begins switched on, but without a radius.
    rows[ROW_CircleAroundMe] = {nullptr,
                                [](TCampoConfigRaro&, TValCampo& val, bool) {
                                    const auto& live = Config->TiempoReal;
                                    // While the circle is switched off, 0 is shown even if a
                                    // radius is stored, which matches the change below, where 0
                                    // means off.
                                    val.valor = live.Usar_Anillo_Fijo2 ? double(live.Radio_Anillo_Fijo2) : 0;
                                    return true;
                                },
                                [=](TCampoConfigRaro& f, TValCampo& val, DString&) {
                                    // The typed value is converted from the unit of the field
                                    // first, and a negative one then counts as 0. Radius and
                                    // switch are set together, so that any radius above 0 switches
                                    // the circle on and 0 switches it off.
                                    const double radius = std::max(InInternationalUnit(f.campo, val), 0.0);
                                    Config->TiempoReal.Radio_Anillo_Fijo2 = float(radius);
                                    Config->TiempoReal.Usar_Anillo_Fijo2 = radius > 0;
                                    return repaint(f);
                                },
                                nullptr};
    rows[ROW_WaypointFontSize] = {nullptr,
                                  [](TCampoConfigRaro&, TValCampo& val, bool) {
                                      // A negative font size is a height in pixels and is shown in
                                      // points, at 96 pixels to 72 points: -16 is shown as 12. A
                                      // size of 0 or more is shown unchanged.
                                      const int height = Config->Balizas.Fuente.GetFontSize();
                                      val.valor = height < 0 ? RoundIntI(-height / kPixelsPerPoint) : height;
                                      return true;
                                  },
                                  [=](TCampoConfigRaro& f, TValCampo& val, DString&) {
                                      // The reverse of the reader: 12 points become -16. 11 points
                                      // become -14.67, rounded to -15, which reads back as 11.25
                                      // and is shown as 11. Values of 0 or below are stored as
                                      // sizes without conversion.
                                      const double height =
                                          val.valor > 0 ? -val.valor * kPixelsPerPoint : val.valor;
                                      Config->Balizas.Fuente.SetFontSize(int(std::lround(height)));
                                      return repaint(f);
                                  },
                                  nullptr};
    rows[ROW_WaypointFont] = {nullptr, FontValue,
                              [=](TCampoConfigRaro& f, TValCampo& val, DString&) {
                                  // The font is taken from the setting and not from val, because
                                  // FontValue gave out the address of that font for editing.
                                  // Making a new TFontIG assigns the edited font to the setting.
                                  Config->Balizas.Fuente = TFontIG(Config->Balizas.Fuente.f2());
                                  // Undoes the step through unsigned in FontValue. The number may
                                  // exceed what an int holds, so it passes through 64 bits first:
                                  // 4294967295 becomes -1 again.
                                  Config->Balizas.Color = int(uint32_t(TruncInt64(val.valor)));
                                  return repaint(f);
                              },
                              nullptr};
    rows[ROW_ExampleTrackName] = {nullptr,
                                  [](TCampoConfigRaro&, TValCampo& val, bool) {
                                      // Reading this row can change a setting, since
                                      // ExampleTrackName first corrects the user's part of the
                                      // name.
                                      val.texto = ExampleTrackName();
                                      return true;
                                  },
                                  nullptr, nullptr};
    rows[ROW_TrackColouring] = {[](TCampoConfigRaro&, auto& values) {
                                    TVolGPS::Anyade_Campos_ColorVariable(values);
                                    return true;
                                },
                                [](TCampoConfigRaro&, TValCampo& val, bool) {
                                    val.valor = Config->Campos.Colorear;
                                    // Fills the list of choices again to find the text for the
                                    // stored number; a number that is not in it leaves the text as
                                    // it came.
                                    VectorP<TValCampo> values(10, 10);
                                    TVolGPS::Anyade_Campos_ColorVariable(values);
                                    for (const TValCampo& v : values)
                                        if (v.valor == val.valor) val.texto = v.texto;
                                    return true;
                                },
                                [](TCampoConfigRaro&, TValCampo& val, DString&) {
                                    Config->Campos.Colorear = TruncInt(val.valor);
                                    // The number is stored already; the command then passes it, as
                                    // text, to the main window. Without a window, the setting
                                    // alone changes.
                                    if (MainWindow)
                                        MainWindow->Ejecuta_Comanda(CMD_ColourByValue,
                                                                    DString() << TruncInt(val.valor));
                                    return true;
                                },
                                nullptr};
    // The "-> auto&" is needed in these functions: without it they would return a copy, and a
    // change would not reach the setting.
    rows[ROW_GraphIgnoresDay] = Grafica(
        []() -> auto& { return Config->Graficas.IgnorarDia; }, TIdiomaDefGPS::Opciones(302),  // "Time of day"
        TIdiomaDefGPS::Opciones(303));  // "Date and time"
    // The last argument adds "Automatic", with the value -1, ahead of the two axes.
    rows[ROW_GraphAxis] = Grafica(
        []() -> auto& { return Config->Graficas.ParamX_Graficas; }, TIdiomaDefGPS::Opciones(304),  // "Time"
        TIdiomaDefGPS::Opciones(305), true);  // "Distance"
    rows[ROW_GraphExtraFields] = YesOrNo([]() -> auto& { return Config->Graficas.CamposExtra; });
    rows[ROW_GraphGradient] = YesOrNo([]() -> auto& { return Config->Graficas.Gradient; });
    rows[ROW_GraphGround] = YesOrNo([]() -> auto& { return Config->Tracks.Draw_LandAltitude_Graph; });
    rows[ROW_GraphLegend] = YesOrNo([]() -> auto& { return Config->Graficas.Leyenda; });
    // One pair of functions serves the three rows, as f.campo tells Get_DataField_List which
    // settings to use.
    for (const int n : {ROW_WaypointFields, ROW_TrackFields, ROW_SectionAlarmFields})
        rows[n] = {nullptr, FieldsValue, ChangeFields, nullptr};
}
