#pragma once
#include <functional>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include "elements/lifetime/ElementLinks.h"
#include "geo/math/Vector3D.h"
#include "geo/plane/TRectIG.h"
#include "geo/positions/TPuntoCoord.h"

class DString;
class TCjtoPolilineasCoords;
class TElementoGPS;
class TMapa;
class IDCcoord;
class TPolilineaCoords;
class TUndoEditLineas;
class TVisor_VarnoGPS;

// What the mouse does while lines are edited: those of a vector map, the frames of maps, a track. Commands
// set `lines` and `mode`; ViewMouse calls the steps only while there are lines. Points are pixels of the
// view.
//
// Each edit of a map's features is a step of the document's undo, in the editor and outside. Redo only does
// again what was undone in what is edited.
class LineEditor {
public:
    enum Mode : int {
        Plain = 0,       // a click selects a line and a point, or an area
        Appending = 1,   // a click adds a point at the end
        Inserting = 2,   // ... into the nearest segment
        Freehand = 3,    // a drag draws a new piece
        AlongRoads = 4,  // a click with Ctrl routes the line there
        Erasing = 5,
    };

    explicit LineEditor(TVisor_VarnoGPS& view);
    ~LineEditor();

    TCjtoPolilineasCoords* lines = nullptr;  // not owned; null: nothing is edited
    Mode mode = Plain;
    bool pointGrabbed = false;

    void Set_Estado_Normal();  // lets go of the lines, and the view's state is the normal one
    void Finaliza_Edit_Track();
    // Before a feature is changed or deleted, or after it was added. `chained`: one edit with the step
    // before.
    void Remember(TCjtoPolilineasCoords& set, TPolilineaCoords& feature, bool deleted, bool added,
                  bool chained);
    // Makes a change of the whole set; see TUndoEditLineas::KeepChanges. What may go is selected no more.
    void Change(TCjtoPolilineasCoords& set, const std::function<void()>& change);
    // Of what may also add features only the change of the layers is kept. True: they have changed, and what
    // else was done has to be chained.
    bool ChangeLayers(TCjtoPolilineasCoords& set, const std::function<void()>& change, bool chained = false);
    void RememberPlace(TCjtoPolilineasCoords& set, TPolilineaCoords& feature);  // before it gets another
    TUndoEditLineas& UndoOf(TCjtoPolilineasCoords& set);
    void ForgetUndo();  // of all sets
    bool CanRedo();
    void RedoStep();

    bool Press(const TPointIG& p);  // true: it hit a line
    void ShiftPress(const TPointIG& p);
    bool ForbidsPanning() const;
    void Move(const TPointIG& p, bool held);
    bool Release(const TPointIG& p);  // true: it ended a freehand line
    void Click(const TPointIG& p, bool grabbed, int tool);
    void CtrlRelease(const TPointIG& p);
    void ShiftRelease(const TPointIG& p);
    bool LiesOnSelectedPoint(const TPointIG& p) const;
    // Selects the line and point at the pixel; `add`: toggles the line in the multiple selection.
    bool Selecciona_Polilinea_Click(const TPointIG& p, bool deselect, bool add);
    void SelectInRectangle(const TRectIG& pixels);
    void Edita_Polilinea(int line, int point);
    bool RemoveLine(TElementoGPS& line, bool join);  // of any set; Undo keeps it
    void RemoveLines(TCjtoPolilineasCoords& set, std::span<TPolilineaCoords* const> features, bool join);
    void MakeCurrent(const TElementoGPS& line);  // if it is one of them
    bool Holds(const TElementoGPS& e) const;
    bool HasSelection() const;  // a line, or a point of one
    // Whether that is of the element: another may have been selected since.
    bool HasSelectionOf(const TElementoGPS* e) const;
    const TElementoGPS* AsElement() const;
    void Relieve_Deselecciona();

    void PaintSelections();
    void PintaMouseMove(const TPointIG& mouse);
    bool Hint(DString& text);

private:
    struct Located {
        int line = -1, point = -1, segment = -1;
        TPuntoCoord place = {};  // on the segment of a road
    };
    // `orAreaAround`: where no line is near, and clicks select, the area that the place lies in.
    Located Localiza_Polilinea_Edits(const TPointIG& p, bool orAreaAround = false);
    Located Magnet(const TPointIG& p);
    Located RoadAt(const TPointIG& p);
    int CaughtPoint(const Located& caught);
    bool GroundAt(const TPointIG& p, TPuntoCoord& place);
    void TakeWaypointAt(const TPointIG& p, TPuntoCoord& place);
    bool FollowsMouse();
    void RememberCurrentLine();
    void Keep(TCjtoPolilineasCoords& set, bool chained,
              const std::function<void(TUndoEditLineas&, bool chained)>& keep);
    bool EditsTrack() const;
    void Changed();
    void SelectCurrent();
    void AddPointLike(const TPolilineaCoords& model, const TPuntoCoord& place);
    void MoveGrabbed(const TPointIG& p, const Located& target);
    void AddDrawnPoint(const TPointIG& p);
    int PreguntaModoUnionPoligonos();

    TVisor_VarnoGPS& view_;
    std::unordered_map<ElementNumber, std::unique_ptr<TUndoEditLineas>> undo_;  // by set
    bool drawing_ = false;
    std::vector<vector3D> drawn_;  // pixels, and the ground's height
    Located located_;
};

// The line of a vector map that the mouse picks at that place, or -1.
long long LocateLineOfMap(TMapa& map, const TPuntoCoord& place, IDCcoord& dc);
