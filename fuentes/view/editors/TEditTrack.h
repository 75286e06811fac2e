#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "elements/lifetime/RefElemento.h"

class PointRange;
class TCjtoPolilineasCoords;
class TPointIG;
class TVisor_VarnoGPS;
class TVolGPS;

// Lets the line editor work on a track: it keeps a line with the track's positions, and carries each change
// of that line over to the track at once. Of a long track the line holds the part around the place in use, so
// that an edit costs no more than in a short one.
//
// Points keep their time, measured altitude, sensors and attachments; new ones are interpolated. The track is
// always up to date, so entering and leaving change nothing, and its undo is the document's.
class TEditTrack {
public:
    explicit TEditTrack(TVisor_VarnoGPS& view);
    ~TEditTrack();

    TVolGPS* Track() const;                  // null: none is being edited
    void Inicia(TVolGPS& track, int point);  // -1: at its last point
    void Aborta();
    bool CancelaTrackEditando(const TElementoGPS* e);  // ends when the track is `e` or lies in it

    void Refresh();  // the line follows what others did to the track
    void Commit();   // the track follows the line
    // The line holds what lies at the pixel; with `withSelection` also all from the selected point to there.
    void Reach(const TPointIG& pixel, bool withSelection);
    void ReachEnd();
    void ReachAll();
    int SelectedPoint() const;    // of the track, or -1
    int LastMarkedPoint() const;  // the selected one, unless more are marked
    void MakeCurrent(const TElementoGPS* e,
                     int point);  // if it is of this track: chosen elsewhere, as in a graph
    void DeleteMarkedPoints();

    // An edit of some points of any track, in which `removed` ones from `first` on give way to `added`
    // others. It is a step of undo that keeps only those. `reach`: to which metres their waypoints may go
    // over to other points, beyond the usual. False: the user keeps the track's signature.
    bool ChangePoints(TVolGPS& track, int first, int removed, int added, const std::function<void()>& edit,
                      float reach = 0);

    // What was undone in the editor can be done again, until the track changes in another way.
    bool UndoRange(std::unique_ptr<PointRange> range);
    bool CanRedo() const;
    void Redo();

private:
    bool IsLong(const TVolGPS& track) const;
    void Hold(const TVolGPS& track, int first, int last);  // the line begins before and ends after them
    void Select(const TVolGPS& track, int point);          // drawing goes on from there
    void CopyFromTrack(const TVolGPS& track);
    void Remember(std::unique_ptr<PointRange> range);
    void Replace(TVolGPS& track, int first, int removed, int added, float reach = 0);

    TVisor_VarnoGPS& view_;
    std::unique_ptr<TCjtoPolilineasCoords> lines_;
    RefElemento track_;
    int first_ = 0, held_ = 0;        // the part of the track that the line holds
    unsigned long long version_ = 0;  // of the track, when the line was copied
    std::vector<std::unique_ptr<PointRange>> undone_;
    unsigned long long undoneVersion_ = 0;  // ... after the last undo or redo
};
