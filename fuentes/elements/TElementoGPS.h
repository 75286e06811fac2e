#pragma once
#include <atomic>
#include <cstdint>
#include <string_view>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "elements/ElementParams.h"
#include "elements/TTipoObjetoGPS.h"

class IDC;
class GroundHeights;
class TAltServer;
class TCampos;
class TContenedor;
class TDibIG;
class TDibIGyMask;
class TFicheroStreamElementoGPS;
class TMonitorProc;
class TProyeccion;
class TstringConfig;
class TstringConfigRtng;
class TTempsUTC;
class TValCampo;
class TVectorComandas;
struct TColorIG;
struct TDifTemps;
struct TParamsRetValCampo;
struct TParamsSubTDib;
struct TRectCoord;
struct TRectCoordProy;
struct TRectIG;
struct vector2D;
enum TEnumCampo : int;
enum TEnumTipoMagnitudes : int;

// Any piece of GPS data: track, waypoint, route, map, photo, folder, device ...
//
// The data tree, lists, property sheets, map view, menus and the file layer treat all data through these
// operations. A kind of element overrides what it supports; the defaults refuse, do nothing, or ask the
// parent.
//
// An element doesn't own its children through `padre`: each container owns its own list, and its children's
// `padre` points to it. A destroyed element tells `padre` (Destroying), so a container that clears itself
// first clears its children's `padre`.
//
// The tree belongs to the main thread. Who reads or changes an element that other threads use holds a
// TThreadBlockElem.
//
// Track points are elements too, by the million: nothing is to be added to the members here. An element can
// be moved, into a list's growing block for example; the one left behind has no parent. It can't be copied:
// each kind copies its own members.
class TElementoGPS {
public:
    // Any thread may change it while others read it: a script saves on its own thread, the menus look
    // meanwhile.
    class TSharedFlag {
    public:
        TSharedFlag(bool is = false) : is_(is) {}
        TSharedFlag(const TSharedFlag& other) : is_(bool(other)) {}
        TSharedFlag& operator=(const TSharedFlag& other) { return *this = bool(other); }
        TSharedFlag& operator=(bool is) { return is_.store(is, std::memory_order_relaxed), *this; }
        operator bool() const { return is_.load(std::memory_order_relaxed); }

    private:
        std::atomic<bool> is_;
    };

    // Each byte is written on its own: the counts of blocks from any thread, the others from the main one.
    struct TBits {
        uint8_t autoguardar : 1;   // saved without asking
        uint8_t visible : 1;       // loaded and shown
        uint8_t expandido : 1;     // its children are listed in the data tree at once
        uint8_t solo_lectura : 1;  // with all that lies below it
        uint8_t marcado : 1;       // a short-lived mark
        uint8_t protegido : 1;     // may not be copied or renamed
        uint8_t tipo;              // TTipoObjetoGPS
        uint8_t nblw : 4;          // write and read blocks held on it, 15 for more: see TThreadBlockElem
        uint8_t nblr : 4;
        uint8_t : 0;
        uint8_t save_prohibido : 1;  // its file may not be saved, copied, renamed or deleted
        uint8_t isLinked : 1;        // somebody keeps a pointer to it: see ElementLinks.h
        TSharedFlag nuevo;           // has no file in its own format yet: saving asks for a name
        TSharedFlag modificado;      // since it was loaded or saved
    };

    TStringNomFitx nombre;  // of a file: the full path
    TBits bits{};
    TElementoGPS* padre = nullptr;

    struct TParamsClonate {
        TTipoObjetoGPS tipo;    // of `destino`
        TElementoGPS* destino;  // becomes a copy
        bool all = false;       // it is an element in use, not a new one
    };

    TElementoGPS(TTipoObjetoGPS type, TElementoGPS* parent);
    TElementoGPS(const TElementoGPS&) = delete;
    TElementoGPS& operator=(const TElementoGPS&) = delete;
    TElementoGPS(TElementoGPS&& other) noexcept;
    TElementoGPS& operator=(TElementoGPS&& other) noexcept;

    virtual ~TElementoGPS();
    virtual void PreDelete();  // before it goes to the deferred deletion: tells its ancestors and leaves them
    virtual TElementoGPS* GetPersistentElem() const;  // the element whose file holds this one; may be itself
    virtual bool IsFile() const;
    virtual bool CanShowCloseX() const;
    virtual bool PermisoBorrarArchivo();

    // Painting, names
    virtual void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels);
    virtual void Hint_Elemento(THintElementoParams& p);
    virtual void Nom__Elemento(DString& text);  // as the user sees it

    // Attachments. `index` is a sub-object, -1 the element itself.
    virtual TContenedor* GetContenedor(int index);
    virtual TContenedor* CreateContenedor(TElementoGPS* e);
    virtual void DeleteContenedor();

    // Files. The format follows from the name's extension; `options` are slash words, or null.
    virtual void Vacia();
    virtual bool GravateI(DString& error, TMonitorProc* m);  // under its own name
    virtual bool GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc* m,
                             const char* options);
    virtual bool ReplacesOthersWork() const;  // if it were saved in its own file now
    virtual bool Lee(const TStringNomFitx& name, DString& error, TMonitorProc* m);
    virtual bool LeeEx(const TStringNomFitx& name, DString& error, TMonitorProc* m, bool summary,
                       const char* options);
    virtual bool GravaStream(TFicheroStreamElementoGPS& s);
    virtual bool LeeStream(TFicheroStreamElementoGPS& s);
    virtual bool Es_Vacio() const;
    virtual bool Valida(DString& error);  // its edited data may be accepted
    virtual TStringNomFitx Get_Nom_Guardar_Como() const;
    virtual TStringNomFitx GetFullPath() const;  // "file#element#child", "" without a file
    virtual void Cambia_Datums_Todo(int from, int to);

    // Fields
    virtual bool Retorna_Val_Campo_Global1(TEnumCampo field, TValCampo& val, bool international,
                                           bool withUnit);
    virtual bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p);
    virtual bool Retorna_Val_Campo_Punto(TEnumCampo field, int index, TValCampo& val, TParamsRetValCampo& p);
    virtual TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field);
    virtual bool AnyadeSubCampos(TCampos& fields, TEnumCampo field);
    virtual void InflaSubCampos(TCampos& fields);
    virtual bool Retorna_Descripcion_Listas(DString& text);
    virtual bool Pinta_Descripcion_Listas(IDC& idc, const TRectIG& r);
    virtual bool Pinta_TreeItem(IDC& idc, TRectIG& r);
    virtual bool PropsGotoParentOk();

    // Extent: these widen the rectangle, and answer false for an element without a place.
    virtual bool Incre_Extremos(TRectCoord& r);
    virtual bool Incre_Extremos2(TRectCoordProy& r);
    virtual double GetScaleMPixZooms() const;  // the best scale to show it, -1: any

    // Children
    virtual int Indice_Subobjeto(const TElementoGPS* e) const;
    virtual TElementoGPS* GetSubObjeto(int index);
    virtual bool Clonate(TParamsClonate& p) const;
    virtual bool CanDoObtenHijos_Adv_Delayed();  // listing them may take long
    virtual int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p);  // appends; the count
    virtual TElementoGPS* ObtenHijoSelect();
    virtual bool TieneHijos() const;

    virtual TDibIG* GetIcon(int& index, TStringNomFitx& file);  // the element keeps the picture
    virtual bool NombreElemNatural() const;  // the name it was saved under is its own from then on
    virtual bool RequierePreguntarProy(const TStringNomFitx& name) const;

    virtual void Obten_Campos_Props(TCampos& fields);
    virtual void Obten_Campos_Listas(TCampos& fields);
    virtual bool Campo_Global_Editable(TEnumCampo field) const;
    virtual bool Campo_Global_Visible(TEnumCampo field) const;
    virtual bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error);

    virtual int Tipo_Firma() const;  // 0: not signed
    virtual bool Cancela_Firma(int mode);

    virtual bool Desplaza_Orden_hijo(TElementoGPS* child, int steps);  // 0: whether it can
    virtual bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values);
    virtual bool Hay_Lista_Campo(TEnumCampo field);
    virtual bool Get_DataField_List(TEnumCampo field, TstringConfig*& setting, TstringConfigRtng*& profile);
    virtual TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field) const;
    virtual int GetComandaCampo(TEnumCampo field, DString& parameter);

    virtual bool Mantiene_Archivos_Abiertos(const TStringNomFitx& name) const;
    virtual bool HideElement();
    virtual void VectorQ_ReAllocked();  // the element was moved to another address

    // Elements that go
    virtual void DesvinculaLink(TElementoGPS* e);  // the one linked with this
    virtual void Destroying(TElementoGPS* e);      // one below this: containers drop their references

    // Shown and loaded
    virtual bool Visible_Modificable();
    virtual void Visible_Modificado();
    virtual void Modifica_Visible(bool visible);
    virtual bool IsLoadChecked() const;
    virtual bool IsVisible();
    virtual bool Load_Modificable();
    virtual bool Load();
    virtual bool Refresh();
    virtual bool UnLoad();

    virtual void Set_Default_New_Name();
    virtual bool Busca_Elemento_GPS(const TElementoGPS& e) const;  // it is this one or lies below
    virtual bool SaveElement(TElementoGPS* e);                     // true: an ancestor has saved it
    virtual bool DeleteElement(TElementoGPS* e, int interactive);
    virtual TElementoGPS* LoadElement(TStringNomFitx& name, TElementoGPS* e, const char* options,
                                      TElementoGPS* link);
    virtual TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name);
    virtual bool IsReadOnlyElement(const TElementoGPS* e) const;

    virtual bool Punto_Interior(const TPuntoCoord& p, float radius);
    virtual bool Busca_Objetos_en(const TPuntoCoord& p, float radius, VectorP<TElementoGPS>& list);
    virtual int Numero() const;
    virtual TElementoGPS* ElemN(int i);

    virtual bool CopyObjectToDevice(TElementoGPS& e, TElementoGPS& device);
    // appends
    virtual void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attachments);
    virtual int PuedeEmpilarPropUndo(TEnumCampo field);  // undo keeps 0 nothing, 1 the field, 3 the parent

    // Changes. TeModifique marks the element and its ancestors, up to a read-only one.
    virtual void TeModifique(TeModifiqueParam* p = nullptr);
    virtual bool Modificado() const;
    virtual void TeGuarde();  // it has been saved
    virtual void Deselecciona();

    // Editing in the tree and on the map
    virtual int Dragable(int type, int index);  // 0: no, 1: only a copy
    virtual bool Aceptas_Drag(TElementoGPS& e, bool copy);
    virtual bool Desplaza_a(TPuntoCoord& p, int index, EMoveFlags flags);
    virtual bool Desplaza_Todo(const vector2D& metres, float height, float turn, const TDifTemps& time);
    virtual void Pinta_Drag(IDCcoord& idc, const TPointIG& p, int index, int mode);
    virtual int Click_Edit(TPuntoCoord& p, long long& index, TElementoGPS* model, DString& message,
                           unsigned short keys);
    virtual bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error);
    virtual bool Saca_Hijo(TElementoGPS& child);  // takes it out without deleting it
    virtual void Saca_Hijo_Destr(TElementoGPS& child);
    virtual bool Localiza_SubObjeto(const TPointIG& p, IDCcoord& idc, int& index);
    virtual bool Elimina_SubObjeto(int index);
    virtual TTipoObjetoGPS Tipo_Obj_Hijo() const;
    virtual int PuedeCopiarCortarPegarBorrar();  // 1 copy, 2 cut, 4 paste, 8 delete
    virtual bool PuedePredeterminar() const;
    virtual void Predeterminar();

    virtual bool LeeImagen(bool force, DString& error, TMonitorProc* m, const char* options);
    virtual bool GetProyeccion(TProyeccion& projection);

    // Places. -1 is the element's own position.
    virtual TPuntoCoord* CoordPtr(int index);
    virtual double Rumbo(int index);
    // What a view that follows the element shows. bearing in radians, -10: none; speed and zoom (pixels per
    // metre) -1: none. mode 3: the view is in 3D.
    virtual bool GetCoordsView(int mode, TPuntoCoord& p, float& bearing, bool& withoutTurn, float& speed,
                               EPreferedPosView& pos, int ms, float& zoom);
    virtual void SetViewedPos(const TPuntoCoord& p);
    virtual bool GetCoordProximityCenter(TPuntoCoord& p);
    virtual bool GetCurrentBearing(float& bearing);
    virtual void Post_DatosModificados(TElementoGPS* e);  // the windows are to show it anew

    // Menus
    virtual int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index);
    virtual bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                             bool submenu) const;
    virtual bool Obten_Estado_Boton(int command, int& state, int& aux, bool& active, bool& checked);

    virtual bool Color_Campo_en_Lista(TEnumCampo field, TColorIG& background, TColorIG& text);
    virtual TElementoGPS* CreaElementoToCopy(const char* options);  // one that can stand alone, or null
    virtual int BuscaPosHijo(const TElementoGPS* child) const;
    virtual TStringNomFitx GetPathIcons();
    virtual bool PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink,
                                TEnumCampo field, TValCampo* val, bool withText);
    virtual bool HayPintaPropiedad(TEnumCampo field);
    virtual bool PropiedadDeleteable(TEnumCampo field);

    virtual bool BitsLoaded();  // the picture is in memory
    virtual bool OpenBits(DString& error, TMonitorProc* m, const char* options);
    virtual void CloseBits();

    virtual GroundHeights* Ground() const;  // the open elevation models of its document; may be null
    virtual void ApoyaSuelo(TAltServer& heights, int* count);
    virtual bool Siguientes_Info(DString& text, bool& hasPrevious, bool& hasNext);  // appends "3/7"
    virtual DString StrForComparations() const;
    virtual bool Asocia_Icono(const TDibIGyMask& icon, long long index, const TPuntoCoord& p);
    virtual bool IsActiveElem(const TElementoGPS& e) const;
    virtual bool IsRadar();
    virtual void SortBy(TEnumCampo field, int direction, const TPuntoCoord* centre);
    virtual bool GetTitulo(DString& text);
    virtual double GetHeightOnTreeView();  // in rows, -1: one
    virtual size_t MemoriaUsada();
    virtual bool GetElemTime(TTempsUTC& t);
    virtual bool SetElemTime(TTempsUTC& t, int mode);
    virtual TElementoGPS* GetPadre();
    virtual void SetPadre(TElementoGPS* e);
    virtual void Modifica_Campo_Global(TEnumCampo field, int index, const char* text, double value);

    TTipoObjetoGPS Tipo() const { return TTipoObjetoGPS(bits.tipo); }
    TElementoGPS* GetPadreTipo(TTipoObjetoGPS type);  // this one or the nearest ancestor of that kind
    TElementoGPS* GetMain();                          // the root
    TElementoGPS* Siguiente_Elem(int step);  // 1, -1: the next or previous child of its parent, round
    bool SetNewNameAutoNumeric(const TStringNomFitx& pattern);  // the first free name for its "%d"
    bool ChangeParent(TElementoGPS& fresh);
    bool EsSoloLectura() const;                        // it or an ancestor
    bool Pregunta_Firma_Editable(bool changesPoints);  // asks before a signature is lost
    bool SavedOk();
    bool FreeToCopy() const;

    void Anyade_Submenu_SubItem_Conjunto(TVectorComandas& menu) const;
    static void AddSentToFriends(TVectorComandas& menu, TVectorComandas& share);
    static void Anyade_Command_Popup_SendTo(TVectorComandas& menu, TElementoGPS* e, TTipoObjetoGPS type);

    // Both sort the elements from `first` to `last`; -1: from the first, to the last.
    static void Ordena_Por_Nombre(VectorP<TElementoGPS>& list, int first = -1, int last = -1);
    static void Ordena_Por_Visible_Nombre(VectorP<TElementoGPS>& list, int first = -1, int last = -1);

    // A field's value as text, in the user's units unless p asks for the international ones.
    void Prepara_String_Campo(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p);
    static void Prepara_String_Campo_S(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p,
                                       TEnumTipoMagnitudes quantity);
    bool GetValorStringCampo(TEnumCampo field, TValCampo& val);  // the text of a value of the field's list
    void Obten_String_Campos(DString& text, const TCampos& fields, bool abbreviated);
    void Pinta_Lista_Campos(IDC& idc, const TRectIG& r, const TCampos& fields);
};
