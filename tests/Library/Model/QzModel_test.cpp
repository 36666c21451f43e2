/*
 * Follows models, their bases and their physics from creation to release, and checks that nothing
 * outlives its last user. A base is shared by its models and has to last until the last of them is
 * gone, whatever the order of the releases. The tests delete in many orders, change the screen
 * mode, shut the system down and run without hardware, then look up the old handles or compare
 * counts of live objects.
 */
#include <btBulletDynamicsCommon.h>

#include "ModelTest.h"
#include "QzGraphicsScreen.h"
#include "QzModelDraw.h"

// The life of the handles. The sanitizers see to what is left in memory, or is deleted twice.
namespace {

using namespace qz;

// Two balls on a joint, which have come to lie on the ground.
void AddPhysics(ModelPhysics& physics) {
    PhysicsWorldRecord& record = physics.world;
    record.configuration = new btDefaultCollisionConfiguration;
    record.dispatcher = new btCollisionDispatcher(record.configuration);
    record.broadphase = new btDbvtBroadphase;
    record.solver = new btSequentialImpulseConstraintSolver;
    record.world =
        new btDiscreteDynamicsWorld(record.dispatcher, record.broadphase, record.solver, record.configuration);
    record.groundShape = new btStaticPlaneShape({0, 1, 0}, 0);
    // Zero mass makes the ground static. Its body is entered in no list here, so whoever takes the
    // world down has to find it through the world.
    record.world->addRigidBody(new btRigidBody(0, nullptr, record.groundShape));
    for (const float x : {0, 2}) {
        ModelPhysics::Body& ball = physics.bodies.emplace_back();
        ball.shape = new btSphereShape(1);
        // The balls start 0.2 above rest, and with Bullet's default gravity of 10 they land after
        // about 0.2 seconds, well within the 30 steps.
        ball.motionState = new btDefaultMotionState(btTransform(btQuaternion::getIdentity(), {x, 1.2f, 0}));
        record.world->addRigidBody(ball.body = new btRigidBody(1, ball.motionState, ball.shape, {1, 1, 1}));
    }
    // Shares its shape with record.groundShape. Deleting it through both would free it twice,
    // which is what kept prevents.
    physics.bodies.push_back({.kept = true, .shape = record.groundShape});
    // The joint refers to both bodies, so it must not outlive them. The pivots meet at x = 1,
    // halfway between the balls.
    auto* joint = new btPoint2PointConstraint(*physics.bodies[0].body, *physics.bodies[1].body, {1, 0, 0}, {-1, 0, 0});
    record.world->addConstraint(joint);
    physics.joints.push_back({.constraint = joint});
    for (int step = 0; step < 30; ++step) record.world->stepSimulation(1 / 60.0f);
    // Contacts must exist, so that the teardown has to deal with them too.
    EXPECT_GT(record.dispatcher->getNumManifolds(), 0);
}

const TestModelPlan plan{.meshes = {{.shape = Vector{}}}, .textures = {{black, black, black, black}}};

class ModelLife : public ModelTest {};
INSTANTIATE_TEST_SUITE_P(On, ModelLife, modelWays, testing::PrintToStringParamName());

TEST_P(ModelLife, ABaseAndItsModelsGoInAnyOrder) {
    const auto countAfterDraw = [] {
        DrawGraphAt(0, 0, GetWhiteGraph(), false);  // the device lets go of what the model had bound
        FlushDrawBatchNow();
        return std::pair(win::testing::CountGraphics().liveObjects, handleTypes[int(HandleType::Graph)].count);
    };
    std::optional<std::pair<int, int>> afterFirst;
    // Starts in ascending order, as next_permutation needs to reach all 12 distinct orders.
    std::array order = {0, 0, 1, 2};  // the base is deleted twice
    do {
        const TestModel first(plan), second(first.base, plan);
        AddPhysics(first.model.physics);
        second.model.attachments.emplace_back(new ModelAttachment{{&second.model.frames[0]}, {{true, 1, {1}}}});
        const int ownGraph = second.model.textures[0].reloaded.graph = MakeGraph(2, 2, black);
        const int handles[] = {first.base.handle, first.model.handle, second.model.handle};
        // Noted down beforehand, because the records that hold the numbers are gone when they are
        // looked up again.
        const int sharedGraph = first.base.textures[0].picture.graph;
        first.Draw();
        for (const int which : order) {
            ReleaseHandle(handles[which]);
            for (const int model : {handles[1], handles[2]}) {
                if (!LookupModel(model)) continue;
                // A model that is still alive keeps its base alive, even when the base has already
                // been released twice.
                ASSERT_TRUE(LookupModelBase(handles[0]));
                EXPECT_EQ(DrawModel(*LookupModel(model)), 0);
            }
        }
        EXPECT_FALSE(LookupModelBase(handles[0]) || LookupGraph(sharedGraph) || LookupGraph(ownGraph));
        // The first round sets the measure, so things that are made once and stay are included in
        // it. Every later order must end with the same counts.
        if (!afterFirst) afterFirst = countAfterDraw();
        EXPECT_EQ(countAfterDraw(), *afterFirst);
    } while (std::ranges::next_permutation(order).found);
}

TEST_P(ModelLife, ANewScreenModeAndTheEndTakeAllOfThem) {
    const TestModel old(plan);
    // Copied as plain numbers, since the records do not survive the change of mode.
    const int base = old.base.handle, model = old.model.handle;
    old.Defer();
    ASSERT_EQ(RequestScreenMode(80, 48, 32, 0), 0);
    EXPECT_FALSE(LookupModelBase(base) || LookupModel(model));

    SelectDrawTarget(backScreen);
    // Models can be made and drawn again in the new mode.
    const TestModel test(plan);
    AddPhysics(test.model.physics);
    test.Draw();
    EXPECT_TRUE(IsNear(PixelAt(16, 16), litWhite));
    test.Defer();
    EXPECT_EQ(TerminateModelSystem(), 0);
    EXPECT_EQ(PendingModelSlot, nullptr);
    // After the end there is no model system left to act on, so this fails.
    EXPECT_EQ(DeleteAllModels(), -1);
}

TEST(ModelPhysics, TheEndClearsAllEntriesButThoseThatAreKept) {
    ModelPhysics physics;
    AddPhysics(physics);
    EXPECT_EQ(TerminateModelPhysics(physics), 0);
    EXPECT_FALSE(physics.bodies[0].body || physics.bodies[1].shape || physics.joints[0].constraint);
    // Only the pointer is tested, not what it points to: the entry must be left untouched.
    EXPECT_TRUE(physics.bodies[2].shape);
    // The world has already been destroyed by the call above, and a second attempt reports that
    // instead of deleting again.
    EXPECT_EQ(DestroyPhysicsWorld(physics.world), -1);
}

class ModelsInSoftware : public LibraryTest {};

TEST_F(ModelsInSoftware, DoNotExist) {
    EXPECT_EQ(TerminateModelSystem(), 0);
    // Comes before the initialization, so that the library starts without a device for models.
    EnableHardwareAcceleration(false);
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_EQ(NewHandle(HandleType::ModelBase), -1);
    EXPECT_EQ(CreateAllModelVertexBuffers(), -1);
    // Unlike creating the buffers of all models, this call and the release count as successes with
    // nothing to do.
    EXPECT_EQ(CreateModelBaseVertexBuffers(0), 0);
    EXPECT_EQ(ReleaseAllModelVertexBuffers(), 0);
    Model model;
    EXPECT_EQ(DrawModel(model), -1);
}

}  // namespace
