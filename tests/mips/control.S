/* Ways through code that compilers take rarely, as functions of one number. */
    .set noreorder
    .set noat
    .text

    .macro function name
    .globl \name
    .type \name, @function
\name:
    .endm

    .macro end_function name
    .size \name, . - \name
    .endm

    function add_seven
    jr $ra
    addiu $v0, $a0, 7
    end_function add_seven

    function slot_changes_condition
    li $v0, 1
    beq $a0, $zero, 1f
    addiu $a0, $a0, 1
    li $v0, 2
1:  jr $ra
    addu $v0, $v0, $a0
    end_function slot_changes_condition

    function slot_changes_target
    lui $t9, %hi(add_seven)
    addiu $t9, $t9, %lo(add_seven)
    jr $t9
    li $t9, 0
    end_function slot_changes_target

    function slot_is_jumped_to
    bgtz $a0, 1f
    li $v0, 0
    b 2f
1:  addiu $v0, $v0, 5
    addiu $v0, $v0, 100
2:  jr $ra
    addu $v0, $v0, $a0
    end_function slot_is_jumped_to

    function calls_if_negative
    addiu $sp, $sp, -24
    sw $ra, 20($sp)
    li $v0, 0
    bltzal $a0, add_seven
    addiu $a0, $a0, 1
    lw $ra, 20($sp)
    addu $v0, $v0, $a0
    jr $ra
    addiu $sp, $sp, 24
    end_function calls_if_negative

    function calls_through_register
    addiu $sp, $sp, -24
    sw $ra, 20($sp)
    lui $t9, %hi(add_seven)
    addiu $t9, $t9, %lo(add_seven)
    jalr $t9
    li $t9, 0
    lw $ra, 20($sp)
    jr $ra
    addiu $sp, $sp, 24
    end_function calls_through_register

    function loops_to_its_start         /* and leaves backwards */
    addiu $a0, $a0, -1
    bgtzl $a0, loops_to_its_start
    addiu $a1, $a1, 3
    bltz $a0, add_seven
    nop
    j add_seven
    addu $a0, $a0, $a1
    end_function loops_to_its_start

    function jumps_twice_through_a_table
    andi $t0, $a0, 3
    sll $t0, $t0, 2
    lui $at, %hi(places)
    addu $at, $at, $t0
    lw $t1, %lo(places)($at)
    li $v0, 0
    jr $t1
    nop
first: addiu $v0, $v0, 10
second: addiu $v0, $v0, 20
third: sltiu $t1, $v0, 100
    beqz $t1, last
    lui $at, %hi(places)
    addu $at, $at, $t0
    lw $t1, %lo(places)($at)
    jr $t1
    addiu $v0, $v0, 3
last: jr $ra
    nop
    end_function jumps_twice_through_a_table

    function keeps_its_tables_address    /* though the lines above the jump change it on another way */
    li $v0, 5
    lui $t0, %hi(ways)
    addiu $t0, $t0, %lo(ways)
    bgez $a0, 1f
    andi $t1, $a0, 4
    lui $t0, %hi(ways + 4)
    jr $ra
    addiu $t0, $t0, %lo(ways + 4)
1:  addu $t0, $t0, $t1
    lw $t0, 0($t0)
    jr $t0
    nop
fourth: addiu $v0, $v0, 10
fifth: jr $ra
    addiu $v0, $v0, 20
    end_function keeps_its_tables_address

    function uses_halves_of_a_double     /* an odd register is the upper half of the even one before it */
    lui $t0, 0x4024
    mtc1 $zero, $f2
    mtc1 $t0, $f3
    mtc1 $a0, $f4
    cvt.d.w $f4, $f4
1:  add.d $f2, $f2, $f4
    addiu $a0, $a0, 1
    blez $a0, 1b
    mfc1 $v0, $f3
    mfc1 $v1, $f2
    jr $ra
    addu $v0, $v0, $v1
    end_function uses_halves_of_a_double

    .data
    .balign 4
places:
    .word first, second, third, last
ways:
    .word fourth, fifth
