// The commands that say who walks in the party, and how.

#include "BuiltinText.h"
#include "Commands.h"
#include "Game_Player.h"
#include "Game_System.h"

namespace {

constexpr int partySize = followerCount + 1;

// Places count from 1, which is the player's.
Game_Character& MemberAt(int place) { return place == 1 ? gamePlayer : gamePlayer.followers[place - 2]; }

bool CheckPlace(int place) {
    if (place < 1) {
        ReportEventError(GetBuiltinText(text::partyPlaceTooLow), GetBuiltinText(text::lowestPartyPlace));
    } else if (place > partySize) {
        ReportEventError(GetBuiltinText(text::partyPlaceTooHigh), GetBuiltinText(text::highestPartyPlace));
    }
    return place >= 1 && place <= partySize;
}

// The figures stay where they are, and only their looks change places.
void PassLooksOn(int from, int to) {
    Game_Character& taker = MemberAt(to);
    taker.SetCharacterGraphic(MemberAt(from).graphicName);
    taker.layerNames = MemberAt(from).layerNames;
    taker.layersChanged = true;
}

void GiveNewLooks(int place, const std::string& graphic) {
    MemberAt(place).SetCharacterGraphic(graphic);
    MemberAt(place).ClearChipLayers();
}

}  // namespace

void ExecSetPartyMemberCommand(Game_Interpreter&, const SetPartyMemberArguments& member) {
    if (CheckPlace(member.place)) MemberAt(member.place).SetCharacterGraphic(ExpandName(member.graphic));
}

void ExecInsertPartyMemberCommand(Game_Interpreter&, const InsertPartyMemberArguments& member) {
    if (!CheckPlace(member.place)) return;
    for (int place = partySize; place > member.place; --place) PassLooksOn(place - 1, place);
    GiveNewLooks(member.place, ExpandName(member.graphic));
}

void ExecRemovePartyMemberCommand(Game_Interpreter&, const RemovePartyMemberArguments& member) {
    if (!CheckPlace(member.place)) return;
    for (int place = member.place; place < partySize; ++place) PassLooksOn(place + 1, place);
    GiveNewLooks(partySize, {});
}

// Hidden followers don't walk, so they must catch up.
void ExecShowFollowersCommand(Game_Interpreter&, const ShowFollowersArguments& show) {
    if (show.on && !gameSystem.party.showsFollowers) gamePlayer.RefreshParty();
    gameSystem.party.showsFollowers = show.on;
}

void ExecFollowersLockstepCommand(Game_Interpreter&, const FollowersLockstepArguments& lockstep) {
    gamePlayer.followersLockstep = lockstep.on;
}

void ExecGatherPartyCommand(Game_Interpreter&, const GatherPartyArguments&) { gamePlayer.RefreshParty(); }
